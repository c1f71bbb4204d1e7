/*
 * Serves as the reference for the hue tests. HueMatrices is called once per table and returns 20
 * matrices in the order of the sectors; CorrectHue then relies on that order to find the one for a
 * pixel. Each matrix is built by moving the corner colours of its sector, so colours between two
 * edges move in proportion.
 */
#pragma once

#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The correction of hues, a pixel at a time: looks for the pixel's sector among all and works its matrix out.
namespace plain {

struct HueEdges {
    std::vector<float> turn, gain;  // 21 each
};

struct Matrix3 {
    double m[3][3];
};

inline Matrix3 Multiply(const Matrix3& a, const Matrix3& b) {
    Matrix3 product = {};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            for (int k = 0; k < 3; ++k) product.m[i][j] += a.m[i][k] * b.m[k][j];
    return product;
}

inline Matrix3 Invert(const Matrix3& a) {
    Matrix3 inverse;
    double determinant = 0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            // The indices go round cyclically, which gives the cofactors their signs without a
            // separate factor: for i = 0, j = 1 the element is a[2][1] * a[0][2] - a[2][2] *
            // a[0][1].
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse.m[i][j] = a.m[r][c] * a.m[s][d] - a.m[r][d] * a.m[s][c];
            // The first row of cofactors is enough for the determinant, which must not be 0
            // because everything is divided by it.
            if (i == 0) determinant += a.m[j][0] * inverse.m[0][j];
        }
    for (auto& row : inverse.m)
        for (double& value : row) value /= determinant;
    return inverse;
}

inline void ColorOf(double degrees, double gain, double (&rgb)[3]) {
    const double angle = degrees / 180 * M_PI, c = std::cos(angle), s = std::sin(angle);
    // Dividing by the sum of magnitudes puts the colours on a diamond, |cb| + |cr| = gain, instead
    // of a circle. Within a quadrant the colours between two edges thus lie on a straight line, as
    // a linear mix needs.
    const double cb = gain * c / (std::abs(c) + std::abs(s)), cr = gain * s / (std::abs(c) + std::abs(s));
    rgb[0] = 1 + 0.0030359796 * cb + 1.3994575 * cr;
    rgb[1] = 1 - 0.34422842 * cb - 0.7172017 * cr;
    rgb[2] = 1 + 1.7724308 * cb - 0.0061365543 * cr;
}

// Columns: the colours at the last and the first edge of the sector, and white.
inline Matrix3 Corners(int sector, const HueEdges& edges) {
    double last[3], first[3];
    // Reads up to index 20 for the last sector, hence the 21 entries.
    ColorOf(18 * (sector + 1) + edges.turn[sector + 1], edges.gain[sector + 1], last);
    ColorOf(18 * sector + edges.turn[sector], edges.gain[sector], first);
    return {{{last[0], first[0], 1}, {last[1], first[1], 1}, {last[2], first[2], 1}}};
}

inline std::vector<Matrix3> HueMatrices(const HueEdges& edges) {
    const HueEdges still = {std::vector<float>(21, 0.f), std::vector<float>(21, 1.f)};
    std::vector<Matrix3> matrices;
    // Undoing the unmoved corners and applying the moved ones takes each edge colour to its new
    // place. White is the third column of both, so it stays; a table without turns and with gains
    // of 1 gives the identity.
    for (int i = 0; i < 20; ++i) matrices.push_back(Multiply(Corners(i, edges), Invert(Corners(i, still))));
    return matrices;
}

inline void CorrectHue(FPixelClassFlt32RGB& p, const std::vector<Matrix3>& matrices) {
    const float cb = (-0.16796875f * p.r + -0.33203125f * p.g) + 0.5f * p.b;
    const float cr = (0.5f * p.r + -0.41796875f * p.g) + -0.08203125f * p.b;
    if ((p.r == p.g && p.g == p.b) || (cb == 0 && cr == 0)) {
        // Greys skip the matrices and are cut to whole 16-bit numbers.
        for (float* v : {&p.r, &p.g, &p.b}) *v = static_cast<int16_t>(static_cast<int>(*v));
        return;
    }
    // 0 is left for NaN, for which each comparison fails; no sector matches then.
    const int quadrant = cb > 0 && cr > 0     ? 1
                         : cr > 0 && cb <= 0  ? 2
                         : cb <= 0 && cr <= 0 ? 3
                         : cb > 0 && cr <= 0  ? 4
                                              : 0;
    // The share 2048 * |cos| / (|cos| + |sin|) at 0, 18, 36, 54, 72 and 90 degrees: at 18 degrees
    // it is about 1546.
    constexpr double kBounds[] = {2048, 1546, 1186, 862, 502, 0};
    const double all = std::abs(cb) + std::abs(cr) + 1e-10;
    // The share falls as the angle grows, so it is taken of cb in odd quadrants and of cr in even
    // ones. The 1e-10 keeps it above 0, as the last sector excludes its lower bound.
    const double d = ((quadrant % 2 ? std::abs(cb) : std::abs(cr)) * 2048 + 1e-10) / all;
    double sum[3] = {};
    for (int i = 0; i < 20; ++i) {
        if (i / 5 + 1 != quadrant || !(kBounds[i % 5] >= d && d > kBounds[i % 5 + 1])) continue;
        for (int k = 0; k < 3; ++k) {
            const auto& row = matrices[static_cast<size_t>(i)].m[k];
            sum[k] += row[0] * p.r + row[1] * p.g + row[2] * p.b;
        }
    }
    // Also the way out when no sector matched: the pixel stays as it is.
    if (sum[0] == 0 || sum[1] == 0 || sum[2] == 0) return;
    p = FColorFloat32(FColorFloat(sum[0], sum[1], sum[2]));
}

}  // namespace plain
