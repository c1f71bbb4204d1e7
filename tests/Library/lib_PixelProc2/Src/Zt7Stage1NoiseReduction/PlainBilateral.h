/*
 * Works out one pixel of a bilateral filter directly, as a reference: the mean of a window in
 * which neighbours count less the further their colour lies from the middle, measured against the
 * given variance. The window is fixed or shrinks with brightness.
 */
#pragma once

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

// One pixel, neighbour by neighbour. Windows that shrink downwards repeat the last row below it.
inline Rgb PlainBilateral(const ColorPicture& source, int x, int y, const FColorFloat32& variance,
                          const BFData& settings, bool shrinksUp, bool shrinksDown) {
    const Rgb center = *source.PixelAt(x, y);
    int radius = settings.m_iWindow / 2, side = radius;
    if (settings.m_bShrinkWindow) {
        double level = std::clamp(std::max({center.r, center.g, center.b}) - 448.21875, 1.0, 14343.0);
        auto fade = static_cast<float>(std::pow(1 - (std::floor(level + 0.5) - 1) / 14343, 64));
        // Dark pixels keep the full radius, bright ones go down to 5. With radius 11 and a fade of
        // 0.4 the side is 7, which the next line makes 8; an even side lets steps of two columns
        // meet the middle one.
        side = static_cast<int>(fade * (radius - 5) + 5);
        side = std::min(side % 2 ? side + 1 : side, radius);
    }
    const int up = shrinksUp ? side : radius;
    const int bottom = shrinksDown ? y + side : std::min(y + radius, source.GetRows() - 1);
    // Step 2047 stands for a distance of 8 divided by the noise scaling, so a scaling of 2 already
    // cuts neighbours off at 4.
    const float scale = 2047 / (8 / settings.m_fNoiseScaling);
    const float factors[] = {scale / variance.r, scale / variance.g, scale / variance.b};
    float weights = 0, sums[3] = {};
    for (int row = y - up; row <= bottom; ++row)
        for (int col = x - side; col <= x + side; col += settings.m_bSkipColumns ? 2 : 1) {
            const Rgb& other = Near(source, col, row);
            float distance = 0;
            for (int c = 0; c < 3; ++c) {
                float apart = Channel(other, c) - Channel(center, c);
                distance += factors[c] * (apart * apart);
            }
            const float step = std::floor(distance + 0.5f);
            // Written as a negation so that a distance that is not a number is left out too.
            if (!(step < 2048)) continue;
            auto weight = static_cast<float>(std::exp(-8.0 * step / 2047));
            if (weight < settings.m_fWeightThreshold) continue;
            weights += weight;
            for (int c = 0; c < 3; ++c) sums[c] += weight * Channel(other, c);
        }
    // Without any weight the pixel stays as it is, instead of becoming 0 / 0.
    return weights > 0 ? Rgb{{sums[0] / weights, sums[1] / weights, sums[2] / weights}} : center;
}
