#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// A 3 x 3 matrix in row order. A new one is all zeros, not the identity.
struct FColorMatrix {
    double m[9] = {};

    constexpr FColorMatrix() = default;
    constexpr FColorMatrix(double m0, double m1, double m2, double m3, double m4, double m5, double m6, double m7,
                           double m8)
        : m{m0, m1, m2, m3, m4, m5, m6, m7, m8} {}
    constexpr explicit FColorMatrix(const FColorFloat& diagonal)
        : m{diagonal.r, 0, 0, 0, diagonal.g, 0, 0, 0, diagonal.b} {}
    bool operator==(const FColorMatrix&) const = default;
};

FColorMatrix operator*(const FColorMatrix& left, const FColorMatrix& right);
FColorMatrix operator*(const FColorMatrix& matrix, double factor);
FColorMatrix operator+(const FColorMatrix& left, const FColorMatrix& right);
FColorFloat operator*(const FColorMatrix& matrix, const FColorFloat& column);
// Worked out in double precision, each channel narrowed at the end.
inline FColorFloat32 operator*(const FColorMatrix& matrix, const FColorFloat32& column) {
    return FColorFloat32(matrix * FColorFloat(column));
}

// An output colour space, 0 (none) to 11; 1 and 2 are sRGB, 3 is Adobe RGB, 4 Apple RGB, 8 ColorMatch RGB and 11
// ProPhoto RGB.
using FColorSpace = unsigned int;
// The white of the profile connection space: 0 is D50, 1 is D65.
using FWhitePoint = unsigned int;

class FColorMatrixUtils {
public:
    // XYZ to the colour space. Throws FException for an unknown space or white point.
    static FColorMatrix CreateColorSpaceWhitePoint(FColorSpace space, FWhitePoint white);
    static FColorMatrix CreateColorTemp(double kelvin);
    // The camera matrix taken to the colour space so that `gains` comes out grey, times `scale`. A temperature other
    // than 0 corrects by temperature instead.
    static FColorMatrix MakeNeutralColorMatrix(const FColorMatrix& camera, FColorSpace space, FWhitePoint white,
                                               double kelvin, double scale, const FColorFloat& gains);
    // The same for white point 1 with a saturation step; a red gain of -1 turns the neutralisation off.
    static FColorMatrix MakeNeutralColorMatrix2(const FColorMatrix& camera, FColorSpace space, double scale,
                                                const FColorFloat& gains, double saturation);
    static double CalculateDeterminant(const FColorMatrix& matrix);
    static FColorMatrix CalculateInverse(const FColorMatrix& matrix);  // infinite or NaN for a singular matrix
    static FColorMatrix CalculateTranspose(const FColorMatrix& matrix);
    static void MatrixTrace(const FColorMatrix& matrix, const char* label);
};

// The step t from a to b; t is taken at single precision.
template <class T>
T InterpolateValue(const T& a, const T& b, double t) {
    return (b - a) * static_cast<float>(t) + a;
}

// What comes from the calibration data may be missing or damaged. A value is usable when it is finite and at least 1e-9
// in size. Gains with another one are replaced by the default, whatever that is; a matrix by the default or, should
// that not be usable either, by a built-in one.
void ValidateWBGain(FColorFloat* gains, const FColorFloat* def);
void ValidateCCM(FColorMatrix* matrix, const FColorMatrix* def);
