/*
 * Composes a series of exposures in the simplest way, as a yardstick for the real composition.
 * Compose is called once per frame, beginning with number 1, and adds the colour picture and the
 * blue plane to their sums, with weights from noise and exposure. With the last frame Add turns
 * the sums into means; then Compose looks for the brightest colour sample, marks the pixels that
 * reach it and scales both planes by it. The sums and weights live in the caller's data between
 * calls.
 */
#pragma once

#include <cmath>

#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"

// The weighted composition pixel by pixel.
namespace plain {

// A view of one pixel's samples in the map, not a copy, so that one template can read and write
// both kinds of picture. The count of 3 relies on r, g and b lying next to each other.
struct Samples {
    float* v;
    int count;
};
inline Samples At(const FPixmapTemplate<FPixelClassFlt32RGB>& map, int x, int y) { return {&map.PixelAt(x, y)->r, 3}; }
inline Samples At(const FPixmapTemplate<FPixelClassFlt32Mono>& map, int x, int y) { return {&map.PixelAt(x, y)->v, 1}; }

// `reach`: how far the neighbours lie that a pixel is compared with.
template <class Map>
void Add(const Map& frame, const Map& sum, const FPixmapTemplate<FPixelClassFlt32Mono>& weights, int reach,
         double factor, const FPixelProc2::NoiseModelOf<double>* noise, const MXDCMPData& data, double gain) {
    for (int y = 0; y < frame.GetRows(); ++y) {
        for (int x = 0; x < frame.GetCols(); ++x) {
            const Samples own = At(frame, x, y), result = At(sum, x, y);
            // `weight` is a reference into the map, but `lowest` is a plain copy.
            float &weight = weights.PixelAt(x, y)->v, lowest = own.v[0];
            if (data.m_usFrame == 1) {
                weight = 0;
                std::fill_n(result.v, result.count, 0.0f);
            }
            double variance = 0;
            for (int c = 0; c < own.count; ++c) {
                // Negative samples count as 0 for the noise only; the sum below takes them with
                // their sign.
                const float level = std::max(own.v[c], 0.0f), square = level * level;
                variance += noise[c].c0 + noise[c].c1 * level + noise[c].c2 * square;
                lowest = std::min(lowest, own.v[c]);
            }
            // Brightening a frame by `factor` multiplies its variance by the square: factor 4 and
            // variance 50 give a weight of 1 / 800.
            double w = 1 / (factor * factor * variance);
            // The last frame skips this curve, since no shorter one follows that could replace its
            // highlights.
            if (!data.m_bLastFrame) {
                const bool border =
                    x < reach || y < reach || x >= frame.GetCols() - reach || y >= frame.GetRows() - reach;
                float highest = 0;
                // On the border each loop runs just once, at the pixel itself. Elsewhere it takes
                // nine places in steps of `reach`, which must be above 0 for the loop to end.
                for (int v = y - (border ? 0 : reach); v <= y + (border ? 0 : reach); v += reach)
                    for (int u = x - (border ? 0 : reach); u <= x + (border ? 0 : reach); u += reach)
                        for (int c = 0; c < own.count; ++c) highest = std::max(highest, At(frame, u, v).v[c]);
                const int level = static_cast<int>(std::min(highest, 65535.0f));
                // The weight falls to half where level * gain is 9000: at level 9000 for gain 1,
                // at 2250 for gain 4. At 10000 and gain 1 it is about 0.007.
                w *= 1 / (std::exp((level * gain - 9000) * 0.005) + 1);
            }
            if (data.m_usFrame > 1) {
                const int level = static_cast<int>(std::clamp(lowest, 0.0f, 65535.0f));
                // Shadows fade out of the shorter frames: half the weight at level 300, about
                // 0.011 at 0. The first frame is exempt, as no longer one could stand in for it.
                w *= std::max(1e-10, 1 / (std::exp((300 - level) * 0.015) + 1));
            }
            for (int c = 0; c < own.count; ++c) result.v[c] += static_cast<float>(own.v[c] * (factor * w));
            weight += static_cast<float>(w);
            if (!data.m_bLastFrame) continue;
            // From here on the map holds the reciprocal of the summed weights, which turns the
            // sums into means.
            weight = 1 / weight;
            for (int c = 0; c < own.count; ++c) result.v[c] *= weight;
        }
    }
}

template <class Map>
void Scale(const Map& sum, const FPixmapTemplate<FPixelClassFlt32Mono>& weights, float limit, float scale) {
    for (int y = 0; y < sum.GetRows(); ++y)
        for (int x = 0; x < sum.GetCols(); ++x) {
            const Samples result = At(sum, x, y);
            for (int c = 0; c < result.count; ++c) result.v[c] = std::min(result.v[c], limit) * scale;
            *weights.PixelAt(x, y) = *weights.PixelAt(x, y) * scale;
        }
}

// `factor`: how much brighter the longest frame is. `gain`: the sensor's, against ISO 100.
inline void Compose(const MXDCMPData& data, double factor, double gain) {
    using namespace FPixelProc2;
    const NoiseModelOf<double> colors[] = {kComposedNoise.r, kComposedNoise.g, kComposedNoise.b};
    const FPixmapTemplate<FPixelClassFlt32RGB>& color = *data.m_pColorSum;
    Add(*data.m_pFrameColor, color, *data.m_pColorWeight, 1, factor, colors, data, gain);
    // The quotient of the heights is the scale, so a neighbour on the blue plane lies one whole
    // colour pixel away, for example 24 / 12 = 2 samples.
    Add(*data.m_pFrameLuma, *data.m_pLumaSum, *data.m_pLumaWeight,
        data.m_pFrameLuma->GetRows() / data.m_pFrameColor->GetRows(), factor, &kComposedBluePlaneNoise, data, gain);
    if (!data.m_bLastFrame) return;

    float maximum = 0;
    auto brightest = [&](int x, int y) {
        const float* v = At(color, x, y).v;
        return std::max({v[0], v[1], v[2]});
    };
    // Both bounds are exclusive, and the area must not reach beyond the picture, since the pixels
    // are read unchecked here.
    for (int y = data.m_rcMaxArea.GetTop() + 1; y < data.m_rcMaxArea.GetBottom(); ++y)
        for (int x = data.m_rcMaxArea.GetLeft() + 1; x < data.m_rcMaxArea.GetRight(); ++x)
            maximum = std::max(maximum, brightest(x, y));
    // Pixels outside the area can exceed the maximum, hence >= and not ==.
    for (int y = 0; y < color.GetRows(); ++y)
        for (int x = 0; x < color.GetCols(); ++x) *data.m_pSatMapResult->PixelAt(x, y) = brightest(x, y) >= maximum;
    // This needs a maximum above 0. For 60000 and a saturation level of 9000 the scale is 0.15.
    const auto scale = static_cast<float>(data.m_dSatLevel / maximum);
    Scale(color, *data.m_pColorWeight, INFINITY, scale);
    // The limit applies before the scale, so no blue sample ends above the saturation level; the
    // colours above have no such limit.
    Scale(*data.m_pLumaSum, *data.m_pLumaWeight, maximum, scale);
}

}  // namespace plain
