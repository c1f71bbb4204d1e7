/*
 * Computes in plain loops where the red and blue of a pixel come from, and fetches them from
 * there, while green stays in place. SourceRadius maps a radius through the lens polynomial and
 * adds a shift; CorrectAberration turns the result back into a position in the map and mixes the
 * four pixels around it. Radii are measured from the centre of the picture and reach the square
 * root of 2 in its corners.
 */
#pragma once

#include <cmath>

#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The correction of chromatic aberration, a pixel at a time.
namespace plain {

using Colors = FPixmapTemplate<FPixelClassFlt32RGB>;

// Where red or blue of the radius r comes from.
inline double SourceRadius(double r, const FPixelProc2::CACorrectionData& ca, bool red) {
    // The polynomial has no constant term, so the centre stays put. A first coefficient of 1 with
    // the others 0 leaves every radius as it is.
    const auto lens = [&](double radius) {
        double sum = 0;
        for (int k = 0; k < 4; ++k)
            sum += (red ? ca.m_acfCoefficients[k].r : ca.m_acfCoefficients[k].b) * std::pow(radius, k + 1);
        return sum;
    };
    const double s = lens(r), corner = lens(M_SQRT2);
    if (ca.m_bAutomatic) return s + std::abs(s - r) * std::abs(ca.m_fRedScale);
    // The shift below takes its direction from the way the corner moves; where the corner stays,
    // there is none to take.
    if (std::abs(corner - M_SQRT2) < 1e-12) return r;
    // The weight is near 0 at the centre, 1/2 at half the corner's radius and about 0.999 in the
    // corner, so a scale of 1 shifts the corner by 0.0007.
    const double weight = 1 / (1 + std::exp(-10 * (s - M_SQRT1_2)));
    const double shift = 0.0007 * std::abs(red ? ca.m_fRedScale : ca.m_fBlueScale) * weight;
    return corner > M_SQRT2 ? s + shift : s - shift;
}

// Column x and row y of the picture lie at (x + left, y + top) of the map. Corrects what lies in `range` of the map.
inline void CorrectAberration(const Colors& target, const Colors& source, const FPixelProc2::CACorrectionData& ca,
                              FSize picture, int left, int top, const FRect& range) {
    for (int y = 0; y < source.GetRows(); ++y) {
        for (int x = 0; x < source.GetCols(); ++x) {
            // Copying first leaves green, and whatever is skipped below, at its source value.
            // Target and source must be different maps, or corrected pixels would be mixed into
            // later ones.
            FPixelClassFlt32RGB& pixel = *target.PixelAt(x, y) = *source.PixelAt(x, y);
            // Runs from -1 in the first column to 1 in the last, so the picture needs at least two
            // columns, and likewise two rows.
            const double u = 2.0 * (x - left) / (picture.GetCols() - 1) - 1;
            const double v = 2.0 * (y - top) / (picture.GetRows() - 1) - 1;
            const double r = std::sqrt(u * u + v * v);
            auto isCorrected = [&](int column, int row) {
                return column >= range.GetLeft() && column < range.GetRight() && row >= range.GetTop() &&
                       row < range.GetBottom();
            };
            // The centre has no direction, and the factor below divides by r.
            if (r == 0 || !isCorrected(x, y)) continue;
            for (bool red : {true, false}) {
                const double f = SourceRadius(r, ca, red) / r;
                const double xs = (f * u + 1) * (picture.GetCols() - 1) / 2 + left;
                const double ys = (f * v + 1) * (picture.GetRows() - 1) / 2 + top;
                const int x0 = static_cast<int>(std::floor(xs)), y0 = static_cast<int>(std::floor(ys));
                // Decided for each color by itself: red may be fetched while blue keeps its own
                // value. The right and lower neighbours may lie outside the range but not outside
                // the map.
                if (!isCorrected(x0, y0) || x0 + 1 >= source.GetCols() || y0 + 1 >= source.GetRows()) continue;
                const auto color = [&](int dx, int dy) {
                    const FPixelClassFlt32RGB* p = source.PixelAt(x0 + dx, y0 + dy);
                    return red ? p->r : p->b;
                };
                // For xs = 10.25, column 10 counts 3/4 and column 11 counts 1/4.
                const double fx = xs - x0, fy = ys - y0;
                const double value = (1 - fy) * ((1 - fx) * color(0, 0) + fx * color(1, 0)) +
                                     fy * ((1 - fx) * color(0, 1) + fx * color(1, 1));
                (red ? pixel.r : pixel.b) = static_cast<float>(value);
            }
        }
    }
}

}  // namespace plain
