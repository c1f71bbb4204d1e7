/*
 * Computes the pseudo-inverse of a dense matrix from its singular values. CalculatePseudoInv calls
 * svd_truncated_u, which checks the input and has dsvdc do the work: MakeBidiagonal reduces the
 * matrix to a diagonal s and a neighbouring diagonal e, then rotations drive e to 0 while u and v
 * record them. Each change to s and e has to be matched in u or v, or their product no longer
 * gives the input. The input matrix is used up as work memory, and a failure comes back as an
 * empty optional.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/PseudoInverse.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/VectorRoutines.h"

namespace FPixelProc2 {

namespace {

using Vector = std::span<double>;

// The part of a column from a row on.
Vector From(Matrix& matrix, int row, int col) {
    // A column ends where the next begins, so the matrix has to be stored column by column without
    // gaps. The result is a view: writing to it changes the matrix.
    return Vector(matrix.Column(col), matrix.Column(col + 1)).subspan(row);
}

using FPixelProc2::daxpy, FPixelProc2::ddot, FPixelProc2::dscal, FPixelProc2::dnrm2, FPixelProc2::drotg,
    FPixelProc2::drot;
int Size(Vector x) { return static_cast<int>(x.size()); }
// The length comes from x alone in this and the next function, so y must be at least as long.
void daxpy(double factor, Vector x, Vector y) { daxpy(Size(x), factor, x.data(), 1, y.data(), 1); }
double ddot(Vector x, Vector y) { return ddot(Size(x), x.data(), 1, y.data(), 1); }
void dscal(double factor, Vector x) { dscal(Size(x), factor, x.data(), 1); }
double dnrm2(Vector x) { return dnrm2(Size(x), x.data(), 1); }

struct Rotation {
    double cos, sin;
};
// Turns (a, b) so that all of it lies in a.
Rotation drotg(double& a, double b) {
    // b is a copy, so the caller's second number keeps its old value and has to be replaced or
    // dropped there.
    Rotation rotation;
    drotg(a, b, rotation.cos, rotation.sin);
    return rotation;
}
void drot(Matrix& matrix, int a, int b, const Rotation& rotation) {
    drot(matrix.rows, matrix.Column(a), 1, matrix.Column(b), 1, rotation.cos, rotation.sin);
}

// Makes of a vector the reflection that leaves only its first number, which is the result. 0 for none.
double MakeReflection(Vector x) {
    // The norm takes the sign of x[0], so the 1 added below never cancels against it. (3, 4) has
    // norm 5 and becomes (1.6, 0.8), with the result -5. A vector of zeros stays as it is, and
    // callers must not reflect with it, since Reflect divides by its first number.
    const double norm = std::copysign(dnrm2(x), x[0]);
    if (norm == 0) return 0;
    dscal(1 / norm, x);
    x[0] += 1;
    return -norm;
}
// Dividing by the first number is enough because MakeReflection scales the vector so that its
// square is twice that number. With (1.6, 0.8), (3, 4) has the product 8, the factor is -5, and
// (-5, 0) is left.
void Reflect(Vector reflection, Vector x) { daxpy(-ddot(reflection, x) / reflection[0], reflection, x); }

// Reflections from the left and the right leave of x the diagonal s and, right of it, e. They are put together in u and
// v.
void MakeBidiagonal(Matrix& x, std::vector<double>& s, std::vector<double>& e, Matrix& u, Matrix& v) {
    // Counts on at least one column and on no fewer rows than columns. A 3 x 3 matrix gets two
    // reflections from the left and one from the right.
    const int rows = x.rows, cols = x.cols, fromLeft = std::min(rows - 1, cols), fromRight = std::max(cols - 2, 0);
    for (int k = 0; k < fromLeft; ++k) {
        const Vector column = From(x, k, k);
        s[k] = MakeReflection(column);
        for (int j = k + 1; j < cols; ++j) {
            if (s[k] != 0) Reflect(column, From(x, k, j));
            // Row k is gathered in e after the left reflection has changed it, ready to become the
            // right reflection below.
            e[j] = x.At(k, j);
        }
        std::ranges::copy(column, &u.At(k, k));
        if (k >= fromRight) continue;

        const Vector row = Vector(e).subspan(k + 1);
        e[k] = MakeReflection(row);
        if (e[k] == 0) continue;
        // The right reflection is applied by columns, which lie in one piece: first the sum of the
        // columns weighted by the reflection, then its share taken from each column. Row k is left
        // out, as its result is already in e[k].
        std::vector<double> sum(rows - k - 1);
        for (int j = k + 1; j < cols; ++j) daxpy(e[j], From(x, k + 1, j), sum);
        for (int j = k + 1; j < cols; ++j) daxpy(-e[j] / row[0], sum, From(x, k + 1, j));
        std::ranges::copy(row, &v.At(k + 1, k));
    }
    // These elements had no reflection of their own and are taken from x as they stand. For 3 x 3
    // they are s[2] and e[1]; with more rows than columns s is already complete.
    if (fromLeft < cols) s[fromLeft] = x.At(fromLeft, fromLeft);
    if (cols > 1) e[fromRight] = x.At(fromRight, cols - 1);
    // Nothing stands to the right of the last column, yet the rotations read this element, so it
    // must be 0.
    e[cols - 1] = 0;

    // Goes backwards so that each reflection meets columns that are already finished. Column k
    // itself is a reflected unit vector, which is the unit vector minus the stored reflection,
    // hence the -1 and the added 1. The part above the diagonal isn't written before it is read,
    // so u must come in filled with zeros.
    for (int k = cols - 1; k >= 0; --k) {
        const Vector column = From(u, k, k);
        if (k < fromLeft && s[k] != 0) {
            for (int j = k + 1; j < cols; ++j) Reflect(column, From(u, k, j));
            dscal(-1, column);
        } else {
            std::ranges::fill(column, 0);
        }
        column[0] += 1;
    }
    // Reflection k starts at row k + 1 and leaves unit vector k alone, so column k is cleared once
    // its reflection has been used.
    for (int k = cols - 1; k >= 0; --k) {
        if (k < fromRight && e[k] != 0)
            for (int j = k + 1; j < cols; ++j) Reflect(From(v, k + 1, k), From(v, k + 1, j));
        std::ranges::fill(From(v, 0, k), 0);
        v.At(k, k) = 1;
    }
}

// One step of the QR iteration on the part from `first` to `last`, shifted towards its smallest singular value.
void IterateQR(std::vector<double>& s, std::vector<double>& e, Matrix& u, Matrix& v, int first, int last) {
    // Dividing by the largest of these keeps the squares below from overflowing or vanishing.
    const double scale = std::max(
        {std::fabs(s[last]), std::fabs(s[last - 1]), std::fabs(e[last - 1]), std::fabs(s[first]), std::fabs(e[first])});
    const double end = s[last] / scale, before = s[last - 1] / scale, beside = e[last - 1] / scale;
    const double start = s[first] / scale;
    const double b = ((before + end) * (before - end) + beside * beside) / 2, c = end * beside * (end * beside);
    // The root takes the sign of b so that the two don't cancel; with b and c both 0 the division
    // would be 0 / 0. For before = 2, end = 1, beside = 1, b is 2, c is 1 and the shift 0.236; end
    // * end minus the shift, 0.764, is an eigenvalue of the squared last 2 x 2 part.
    const double shift = b == 0 && c == 0 ? 0 : c / (b + std::copysign(std::sqrt(b * b + c), b));
    double f = (start + end) * (start - end) + shift, g = start * (e[first] / scale);
    // The first rotation makes an unwanted element below the diagonal; the second removes it but
    // makes one to the right of e, which the next round takes up through f and g. In the first
    // round f comes from the shift and isn't an element of e, so it isn't stored.
    for (int k = first; k < last; ++k) {
        Rotation rotation = drotg(f, g);
        if (k != first) e[k - 1] = f;
        f = rotation.cos * s[k] + rotation.sin * e[k];
        e[k] = rotation.cos * e[k] - rotation.sin * s[k];
        g = rotation.sin * s[k + 1];
        s[k + 1] *= rotation.cos;
        drot(v, k, k + 1, rotation);

        rotation = drotg(f, g);
        s[k] = f;
        f = rotation.cos * e[k] + rotation.sin * s[k + 1];
        s[k + 1] = rotation.cos * s[k + 1] - rotation.sin * e[k];
        g = rotation.sin * e[k + 1];
        e[k + 1] *= rotation.cos;
        drot(u, k, k + 1, rotation);
    }
    e[last - 1] = f;
}

// The method of Golub, Kahan and Reinsch, as LINPACK has it. Answers 0, or the place of the singular value that didn't
// converge, counted from 1.
int dsvdc(Matrix& x, std::vector<double>& s, Matrix& u, Matrix& v) {
    constexpr int kMostIterations = 30;
    std::vector<double> e(s.size());
    MakeBidiagonal(x, s, e, u, v);

    int iterations = 0;
    for (int last = x.cols - 1; last >= 0;) {
        if (iterations == kMostIterations) return last + 1;
        // Small means too small to change the neighbours' sum in a double: 1e-17 beside 1 is
        // nothing, and beside 0 only 0 is.
        auto isNothing = [](double value, double beside) { return beside + std::fabs(value) == beside; };
        int first = last;  // of the part that still hangs together
        while (first > 0 && !isNothing(e[first - 1], std::fabs(s[first - 1]) + std::fabs(s[first]))) --first;
        if (first > 0) e[first - 1] = 0;

        if (first == last) {
            if (s[last] < 0) {
                s[last] = -s[last];
                dscal(-1, From(v, 0, last));
            }
            // The values after `last` are finished and sorted from large to small, so the new one
            // sinks to its place: 2 before 5 and 3 gives 5, 3, 2. The columns of u and v move
            // along.
            for (int k = last; k + 1 < x.cols && s[k] < s[k + 1]; ++k) {
                std::swap(s[k], s[k + 1]);
                std::ranges::swap_ranges(From(u, 0, k), From(u, 0, k + 1));
                std::ranges::swap_ranges(From(v, 0, k), From(v, 0, k + 1));
            }
            --last;
            iterations = 0;
            continue;
        }

        int zero = last;  // the last singular value of the part that is 0
        while (zero >= first && !isNothing(s[zero], (zero < last ? std::fabs(e[zero]) : 0) +
                                                        (zero > first ? std::fabs(e[zero - 1]) : 0)))
            --zero;
        if (zero < first) {
            IterateQR(s, e, u, v, first, last);
            ++iterations;
        } else if (zero == last) {
            // A zero at the end: its neighbour in e is rotated away upwards through the columns of
            // v, with f carrying what is left over. The next round then finds this value standing
            // alone.
            s[last] = 0;
            double f = e[last - 1];
            e[last - 1] = 0;
            for (int k = last - 1; k >= first; --k) {
                const Rotation rotation = drotg(s[k], f);
                if (k > first) {
                    f = -rotation.sin * e[k - 1];
                    e[k - 1] *= rotation.cos;
                }
                drot(v, k, last, rotation);
            }
        } else {
            // A zero further up: its element of e is rotated away downwards through u. With
            // e[zero] at 0 the part splits there in the next round.
            s[zero] = 0;
            double f = e[zero];
            e[zero] = 0;
            for (int k = zero + 1; k <= last; ++k) {
                const Rotation rotation = drotg(s[k], f);
                f = -rotation.sin * e[k];
                e[k] *= rotation.cos;
                drot(u, k, zero, rotation);
            }
        }
    }
    return 0;
}

}  // namespace

std::optional<SingularValues> svd_truncated_u(Matrix matrix) {
    constexpr double kTooLarge = 1e150;  // its square still is a number
    // A NaN fails this comparison too, so neither NaN nor infinity reaches the iteration.
    if (!std::ranges::all_of(matrix.values, [](double value) { return std::fabs(value) < kTooLarge; }))
        return std::nullopt;
    const int cols = matrix.cols;
    SingularValues values = {{matrix.rows, cols}, std::vector<double>(static_cast<size_t>(cols)), {cols, cols}};
    if (dsvdc(matrix, values.s, values.u, values.v) != 0) return std::nullopt;
    return values;
}

std::optional<Matrix> CalculatePseudoInv(Matrix matrix) {
    // The limit is absolute, so scaling the matrix changes what is dropped. diag(2, 0.00001) gives
    // diag(0.5, 0) instead of a huge second element.
    constexpr double kLeast = 0.0001;
    auto values = svd_truncated_u(std::move(matrix));
    if (!values) return std::nullopt;
    auto& [u, s, v] = *values;
    Matrix inverse{u.cols, u.rows};
    // Each column of the inverse is the sum of the columns of v, weighted by u's element in that
    // row over the singular value.
    for (int col = 0; col < inverse.cols; ++col)
        for (int k = 0; k < v.cols; ++k)
            if (s[static_cast<size_t>(k)] > kLeast)
                daxpy(u.At(col, k) / s[static_cast<size_t>(k)], From(v, 0, k), From(inverse, 0, col));
    return inverse;
}

}  // namespace FPixelProc2
