/*
 * Builds the 3 x 3 matrices that take camera colours to an output colour space, and offers the
 * matrix arithmetic for it. A result is a chain read from right to left: the camera matrix first,
 * then a colour temperature or saturation step, then the conversion from XYZ. Where white balance
 * gains are used, the rows are rescaled so that those gains come out grey. The last two functions
 * replace unusable gains or matrices by defaults. Elements are stored row by row.
 */
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_Util/Src/FException.h"

namespace {

// XYZ to each colour space, by the white of the profile connection space. Spaces 1 and 2 share the second matrix.
constexpr FColorMatrix kFromXYZ[2][11] = {
    {{1, 0, 0, 0, 1, 0, 0, 0, 1},
     {3.1342, -1.6173, -0.4907, -0.9788, 1.9163, 0.0335, 0.0719, -0.229, 1.4053},
     {1.9625, -0.6107, -0.3413, -0.9788, 1.9163, 0.0335, 0.0286, -0.1407, 1.3489},
     {2.8513, -1.3609, -0.4709, -1.0928, 2.035, 0.0228, 0.1027, -0.2965, 1.4511},
     {2.9607, -1.4682, -0.4686, -0.9788, 1.9163, 0.0335, 0.0844, -0.2546, 1.4217},
     {2.9607, -1.4682, -0.4686, -0.8406, 1.7976, 0.0159, 0.0085, -0.2226, 1.4716},
     {3.3926, -1.8269, -0.5386, -1.0771, 2.0215, 0.0208, 0.0723, -0.2218, 1.3962},
     {2.6732, -1.2348, -0.4157, -1.1104, 2.0559, 0.018, 0.0822, -0.2808, 1.4562},
     {1.4623, -0.1845, -0.2734, -0.5229, 1.448, 0.0681, 0.0346, -0.0958, 1.2877},
     {2.6505, -1.2017, -0.429, -0.9788, 1.9163, 0.0335, 0.0264, -0.1362, 1.3459},
     {1.3458, -0.2556, -0.0511, -0.5446, 1.5082, 0.0205, 0, 0, 1.212}},
    {{1, 0, 0, 0, 1, 0, 0, 0, 1},
     {3.241, -1.5374, -0.4986, -0.9692, 1.876, 0.0416, 0.0556, -0.204, 1.057},
     {2.0416, -0.565, -0.3447, -0.9692, 1.876, 0.0416, 0.0134, -0.1184, 1.0152},
     {2.952, -1.2896, -0.4739, -1.0851, 1.9908, 0.0372, 0.0855, -0.2694, 1.091},
     {3.0634, -1.3934, -0.4758, -0.9692, 1.876, 0.0416, 0.0679, -0.2288, 1.0691},
     {3.0634, -1.3934, -0.4758, -0.8278, 1.7613, 0.0234, -0.0112, -0.1981, 1.1099},
     {3.506, -1.7398, -0.5441, -1.069, 1.9778, 0.0352, 0.0563, -0.197, 1.05},
     {2.7685, -1.168, -0.4257, -1.1029, 2.011, 0.0341, 0.0644, -0.2542, 1.0956},
     {1.5294, -0.1534, -0.2758, -0.5057, 1.4231, 0.0527, 0.0216, -0.0747, 0.9681},
     {2.7458, -1.136, -0.4351, -0.9692, 1.876, 0.0416, 0.0113, -0.1139, 1.013},
     {1.4032, -0.2231, -0.1016, -0.5263, 1.4816, 0.017, -0.0112, 0.0183, 0.9113}}};

struct ColorTempMatrix {
    double kelvin;
    FColorMatrix matrix;
};
// Must stay in ascending order of kelvin, since the lookup takes the ends as limits and searches
// neighbouring pairs. The entry for 5500 is the identity, so that temperature changes nothing.
constexpr ColorTempMatrix ColorTempMatrices[] = {
    {4000, {0.9853, -0.0278, 0.018, -0.0246, 1.0379, -0.0305, 0.0879, 0.0286, 1.5085}},
    {4500, {0.9909, -0.0163, 0.0098, -0.0141, 1.0218, -0.0165, 0.0481, 0.0157, 1.2773}},
    {5000, {0.9958, -0.0072, 0.0041, -0.0062, 1.0095, -0.0069, 0.0203, 0.0066, 1.1163}},
    {5500, {1, 0, 0, 0, 1, 0, 0, 0, 1}},
    {6000, {1.0037, 0.0059, -0.003, 0.0049, 0.9924, 0.0051, -0.0152, -0.005, 0.9132}},
    {6500, {1.0069, 0.0108, -0.0054, 0.009, 0.9863, 0.009, -0.027, -0.0089, 0.8465}},
    {7000, {1.0097, 0.0149, -0.0072, 0.0123, 0.9812, 0.012, -0.0363, -0.012, 0.7941}}};

// Last resort of ValidateCCM, used if neither the given matrix nor its default passes.
constexpr FColorMatrix kBuiltInMatrix = {2.9063, -2.9219, 1.0156, -1.5781, 3.25, -0.6719, 1.2578, -5.0391, 4.7813};

// Rejects infinities, not-a-number and values next to 0, while negative ones pass. For a matrix a
// single such element is enough, so even the identity fails.
bool IsUsable(double value) { return std::isfinite(value) && std::fabs(value) >= 1e-9; }
bool IsUsable(const FColorMatrix& matrix) {
    return std::ranges::all_of(matrix.m, [](double element) { return IsUsable(element); });
}

// Scales the rows so that `gains` comes out grey, as bright as it was.
FColorMatrix Neutralized(const FColorMatrix& matrix, const FColorFloat& gains) {
    // If white is (100, 200, 40), its luminance is 146 and the rows are scaled by 1.46, 0.73 and
    // 3.65, which brings each channel to 146. No channel of white may be 0, as it is a divisor.
    FColorFloat white = matrix * gains;
    return FColorMatrix(FColorFloat(white.Luminance()) / white) * matrix;
}

}  // namespace

// The right matrix acts first: (left * right) * column equals left * (right * column), so swapping
// the operands changes the result.
FColorMatrix operator*(const FColorMatrix& left, const FColorMatrix& right) {
    FColorMatrix product;
    for (int row = 0; row < 9; row += 3) {
        for (int col = 0; col < 3; col++) {
            product.m[row + col] =
                left.m[row] * right.m[col] + left.m[row + 1] * right.m[col + 3] + left.m[row + 2] * right.m[col + 6];
        }
    }
    return product;
}

FColorMatrix operator+(const FColorMatrix& left, const FColorMatrix& right) {
    FColorMatrix sum;
    for (int i = 0; i < 9; ++i) sum.m[i] = left.m[i] + right.m[i];
    return sum;
}

FColorMatrix operator*(const FColorMatrix& matrix, double factor) {
    FColorMatrix scaled = matrix;
    for (double& element : scaled.m) element *= factor;
    return scaled;
}

FColorFloat operator*(const FColorMatrix& matrix, const FColorFloat& column) {
    auto row = [&](const double* m) { return m[0] * column.r + m[1] * column.g + m[2] * column.b; };
    return {row(matrix.m), row(matrix.m + 3), row(matrix.m + 6)};
}

// Both checks must come before the table is indexed. Spaces run from 0 to 11 but share 11
// matrices: 0 and 1 map to themselves, 2 to 1, 3 to 2 and 11 to 10.
FColorMatrix FColorMatrixUtils::CreateColorSpaceWhitePoint(FColorSpace space, FWhitePoint white) {
    if (white > 1) throw FException("CreateColorSpaceWhitePoint(): Unknown PCS white point");
    if (space > 11) {
        throw FException(white ? "CreateColorSpaceWhitePoint(): Unknown color space"
                               : "CreateColorSpaceWhitePoint(): Unknown Color Space");
    }
    return kFromXYZ[white][space > 1 ? space - 1 : space];
}

// Temperatures outside 4000 to 7000 get the matrix at the nearer end; nothing is extrapolated.
FColorMatrix FColorMatrixUtils::CreateColorTemp(double kelvin) {
    if (kelvin <= std::begin(ColorTempMatrices)->kelvin) return std::begin(ColorTempMatrices)->matrix;
    if (kelvin >= std::rbegin(ColorTempMatrices)->kelvin) return std::rbegin(ColorTempMatrices)->matrix;
    for (const ColorTempMatrix* low = ColorTempMatrices; low + 1 < std::end(ColorTempMatrices); low++) {
        const ColorTempMatrix* high = low + 1;
        if (!(low->kelvin <= kelvin && kelvin < high->kelvin)) continue;
        FColorMatrix between;
        // t is 1 at the lower entry and falls towards 0 at the higher one: 5125 lies between 5000
        // and 5500, so t = 375 / 500 = 0.75.
        double t = (high->kelvin - kelvin) / (high->kelvin - low->kelvin);
        for (int i = 0; i < 9; i++) between.m[i] = InterpolateValue(high->matrix.m[i], low->matrix.m[i], t);
        return between;
    }
    // Only a kelvin that is not a number gets here, because it fails each comparison above.
    throw FException("Can't find color temperature correction in color temp tables.");
}

// A kelvin of 0 means that no temperature is given. The gains then decide, unless each of them is
// 1 or -1; in that case 5500 stands in. With any other kelvin the gains are ignored.
FColorMatrix FColorMatrixUtils::MakeNeutralColorMatrix(const FColorMatrix& camera, FColorSpace space, FWhitePoint white,
                                                       double kelvin, double scale, const FColorFloat& gains) {
    FColorMatrix fromXYZ = CreateColorSpaceWhitePoint(space, white);
    if (kelvin == 0 && fabs(gains) != FColorFloat(1)) return Neutralized(fromXYZ * camera, gains) * scale;
    return fromXYZ * CreateColorTemp(kelvin == 0 ? 5500 : kelvin) * camera * scale;
}

FColorMatrix FColorMatrixUtils::MakeNeutralColorMatrix2(const FColorMatrix& camera, FColorSpace space, double scale,
                                                        const FColorFloat& gains, double saturation) {
    // Each row of the saturation matrix adds up to 1, so equal channels stay as they are.
    // Saturation 0.6 gives k = -0.1, with 1.2 on the diagonal and -0.1 elsewhere; 0 gives the
    // identity, and -2 gives 1/3 everywhere, which removes all colour.
    double k = -saturation / 6;
    FColorMatrix saturate(1 - 2 * k, k, k, k, 1 - 2 * k, k, k, k, 1 - 2 * k);
    FColorMatrix result = CreateColorSpaceWhitePoint(space, 1) * saturate * camera;
    // A red gain of exactly -1 means that there are no gains to neutralize. The scale comes last,
    // since Neutralized would otherwise work on scaled values.
    return (gains.r == -1 ? result : Neutralized(result, gains)) * scale;
}

double FColorMatrixUtils::CalculateDeterminant(const FColorMatrix& matrix) {
    const double* m = matrix.m;
    return m[0] * (m[4] * m[8] - m[7] * m[5]) - m[1] * (m[3] * m[8] - m[6] * m[5]) + m[2] * (m[3] * m[7] - m[6] * m[4]);
}

// Divides the adjugate, the transposed matrix of cofactors, by the determinant, which must not be
// 0.
FColorMatrix FColorMatrixUtils::CalculateInverse(const FColorMatrix& matrix) {
    const double* m = matrix.m;
    FColorMatrix adjugate(m[4] * m[8] - m[5] * m[7], -(m[1] * m[8] - m[7] * m[2]), m[1] * m[5] - m[4] * m[2],
                          -(m[3] * m[8] - m[5] * m[6]), m[0] * m[8] - m[6] * m[2], -(m[0] * m[5] - m[3] * m[2]),
                          m[3] * m[7] - m[6] * m[4], -(m[0] * m[7] - m[6] * m[1]), m[0] * m[4] - m[1] * m[3]);
    return adjugate * (1 / CalculateDeterminant(matrix));
}

FColorMatrix FColorMatrixUtils::CalculateTranspose(const FColorMatrix& matrix) {
    const double* m = matrix.m;
    return {m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]};
}

void FColorMatrixUtils::MatrixTrace(const FColorMatrix&, const char*) {}

// One unusable channel replaces all three, so gains from two sources never mix. The default is
// taken without a check.
void ValidateWBGain(FColorFloat* gains, const FColorFloat* def) {
    if (!IsUsable(gains->r) || !IsUsable(gains->g) || !IsUsable(gains->b)) *gains = *def;
}

// Here the default has to pass the same test before it is used. A usable matrix stays untouched.
void ValidateCCM(FColorMatrix* matrix, const FColorMatrix* def) {
    if (!IsUsable(*matrix)) *matrix = IsUsable(*def) ? *def : kBuiltInMatrix;
}
