/*
 * Does basic arithmetic on strided vectors: sums, lengths, scaling, swaps and plane rotations. The
 * routines keep no state and reach their numbers through one small view that hides the step and
 * its sign.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/VectorRoutines.h"

#include <cmath>
#include <cstddef>
#include <utility>

namespace FPixelProc2 {

namespace {

template <class Number>
class Vector {
public:
    // A negative step starts at the far end: with n = 4 and step -2 element 0 is first[6] and
    // element 3 is first[0].
    Vector(int n, Number* first, int step)
        : m_pFirst(step < 0 && n > 0 ? first + ptrdiff_t{1 - n} * step : first), m_iStep(step) {}
    Number& operator[](int i) const { return m_pFirst[ptrdiff_t{i} * m_iStep]; }

private:
    Number* m_pFirst;
    int m_iStep;
};

}  // namespace

void daxpy(int n, double factor, const double* x, int stepX, double* y, int stepY) {
    if (factor == 0) return;
    const Vector from(n, x, stepX);
    const Vector to(n, y, stepY);
    for (int i = 0; i < n; ++i) to[i] += factor * from[i];
}

double ddot(int n, const double* x, int stepX, const double* y, int stepY) {
    const Vector a(n, x, stepX), b(n, y, stepY);
    double sum = 0;
    for (int i = 0; i < n; ++i) sum += a[i] * b[i];
    return sum;
}

// Squares are taken of parts of the largest number so far: they neither overflow nor vanish.
double dnrm2(int n, const double* x, int step) {
    if (n < 1 || step < 1) return 0;
    double scale = 0, sum = 1;
    const Vector values(n, x, step);
    for (int i = 0; i < n; ++i) {
        // Skipping zeros avoids 0 / 0 while scale is still 0. For 3 and 4, sum goes from 1 to 1 +
        // 9 / 16 = 1.5625 and the result is 4 * 1.25 = 5.
        if (values[i] == 0) continue;
        const double value = std::fabs(values[i]);
        if (scale < value) {
            sum = 1 + sum * (scale / value) * (scale / value);
            scale = value;
        } else {
            sum += value / scale * (value / scale);
        }
    }
    return scale * std::sqrt(sum);
}

void dscal(int n, double factor, double* x, int step) {
    const Vector values(n, x, step);
    for (int i = 0; i < n; ++i) values[i] *= factor;
}

void dswap(int n, double* x, int stepX, double* y, int stepY) {
    const Vector a(n, x, stepX), b(n, y, stepY);
    for (int i = 0; i < n; ++i) std::swap(a[i], b[i]);
}

void drot(int n, double* x, int stepX, double* y, int stepY, double c, double s) {
    const Vector a(n, x, stepX), b(n, y, stepY);
    for (int i = 0; i < n; ++i) {
        // Kept because the second line needs the value from before the rotation.
        const double old = a[i];
        a[i] = c * old + s * b[i];
        b[i] = c * b[i] - s * old;
    }
}

void drotg(double& a, double& b, double& c, double& s) {
    const double r = std::copysign(std::hypot(a, b), std::fabs(a) > std::fabs(b) ? a : b);
    c = r == 0 ? 1 : a / r;
    s = r == 0 ? 0 : b / r;
    a = r;
    // (4, 3) gives c = 0.8, s = 0.6 and stores s; (3, 4) gives c = 0.6, s = 0.8 and stores 1 / c,
    // about 1.67. A size above 1 thus marks the second form.
    b = std::fabs(c) > s || c == 0 ? s : 1 / c;
}

}  // namespace FPixelProc2
