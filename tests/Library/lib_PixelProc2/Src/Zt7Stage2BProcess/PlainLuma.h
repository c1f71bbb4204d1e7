/*
 * Works out one pixel at a time with plain scalar loops, so that tests can hold faster code
 * against the results. Two filters average a blue plane over a window, each sample weighted by how
 * far it lies from the centre compared with the sensor noise. PlainRestore averages half-size
 * colours for one pixel of the output and returns them with a brightness ratio that it does not
 * apply itself. Nothing is kept between calls.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <map>

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"

// The filters of the blue plane and the enlargement of the colours, one pixel at a time.

using PlainPlane = FPixmapTemplate<FPixelClassFlt32Mono>;

// Whole bins of 16 levels count alike.
inline float PlainHistogramFilter(const PlainPlane& plane, int x, int y, int half, float noiseScaling) {
    constexpr auto noise = FPixelProc2::kBluePlaneNoise;
    auto binOf = [](float value) { return static_cast<int>(std::clamp(value, 0.0f, 16383.0f)) / 16; };
    struct Bin {
        double sum = 0, count = 0;
    };
    std::map<int, Bin> bins;
    for (int row = y - half; row <= y + half; ++row)
        for (int col = x - half; col <= x + half; ++col) {
            const float value = *plane.PixelAt(col, row);
            bins[binOf(value)].sum += value;
            bins[binOf(value)].count += 1;
        }
    const int centre = binOf(*plane.PixelAt(x, y));
    const double level = 16 * centre;
    // A larger noiseScaling narrows the weights here, while in PlainBilateralFilter it widens
    // them.
    const double variance = noise.Variance(level) / noiseScaling;
    double sum = 0, count = 0;
    for (const auto& [bin, content] : bins) {
        const double distance = 16 * (bin - centre);
        const auto weight = static_cast<float>(std::exp(-distance * distance / variance));
        if (weight < 0.25f) continue;
        sum += weight * content.sum;
        count += weight * content.count;
    }
    // The centre's own bin has distance 0 and weight 1, so the count is at least 1. The window is
    // not cut at the plane's edges and must lie inside it.
    return static_cast<float>(sum / count);
}

struct PlainOptions {
    bool composed = false, skipColumns = false;
    const PlainPlane* gains = nullptr;
};
inline float PlainBilateralFilter(const PlainPlane& plane, int x, int y, int half, float noiseScaling,
                                  const PlainOptions& options) {
    constexpr auto noise = FPixelProc2::kBluePlaneNoise;
    // The noise is looked up at the level before the gain, and undo * undo in the scale brings the
    // squared differences back to that level too.
    const float own = *plane.PixelAt(x, y), undo = options.gains ? 1 / *options.gains->PixelAt(x, y) : 1;
    const auto variance = static_cast<float>(std::abs(noise.Variance(static_cast<double>(own * undo))));
    const int dark = 14382 - static_cast<int>(std::floor(std::clamp(own, 1.0f, 14382.0f)));
    // The two ones do not cancel in float: they round off low bits, so simplifying the term would
    // change results. The curve falls from nearly 1 in the dark to 0 at 14382, which takes the
    // boost from about 16 down to 1, or for compositions from about 2 up to 1001.
    const float t = ((static_cast<float>(dark) * 0.0010428254f + 1) - 1) / 15, curve = dark ? Power(t, 4) : 0,
                boost = options.composed ? (1 - curve) * 1000 + 1 : curve * 15 + 1;
    const float scale = undo * undo * 255.875f / (variance * boost) / noiseScaling;
    float sum = 0, weights = 0;
    for (int row = y - half; row <= std::min(y + half, plane.GetRows() - 1); ++row)
        for (int col = x - half; col <= x + half; col += options.skipColumns ? 2 : 1) {
            const float value = *plane.PixelAt(col, row), difference = value - own;
            const float index = difference * difference * scale + 0.5f;
            if (!(index < 2048)) continue;
            // The weight moves in whole steps of the index: 354 gives 0.2507, while 355 gives
            // 0.2497 and counts as nothing.
            float weight = Exp(std::floor(index) * -0.0039081583f);
            if (weight < 0.25f) weight = 0;
            weights += weight;
            sum += weight * value;
        }
    // With skipped columns and an odd half the pixel itself is not among the samples, so the
    // weights can add up to 0.
    return weights > 0 ? sum / weights : own;
}
inline float PlainBilateralFilter(const PlainPlane& plane, int x, int y, int half, float noiseScaling) {
    return PlainBilateralFilter(plane, x, y, half, noiseScaling, {});
}

struct PlainRestored {
    FColorFloat32 color;
    float ratio;
};

// `blue` is the clean plane at this pixel of the output.
inline PlainRestored PlainRestore(const FPixmapTemplate<FPixelClassFlt32RGB>& stage1,
                                  const FPixmapTemplate<FPixelClassFlt32RGB>& stage2, const FPixelClass48RGB& guide,
                                  float blue, int x, int y, const ColorEncoding& encoding, bool levelAdaptive) {
    const float most = std::max({guide.r, guide.g, guide.b});
    float k = 1, range = 25;
    if (!encoding.composed && !levelAdaptive && most > 1000) range = most * 25 / 1000;
    if (!encoding.composed && levelAdaptive && most > 1000) {
        // At 5500 a is 0.5, so k is 2 and range 512.5: brighter pixels tolerate larger differences
        // but fall off faster with distance.
        const float a = std::min((most - 1000) / 9000, 1.0f);
        k = 3 * a + (1 - a);
        range = (1 - a) * 25 + a * 1000;
    }
    auto at = [](const auto& picture, int col, int row) {
        return FColorFloat32(
            *picture.PixelAt(std::clamp(col, 0, picture.GetCols() - 1), std::clamp(row, 0, picture.GetRows() - 1)));
    };
    float weights = 0, luma = 0;
    FColorFloat32 sum;
    for (int tap = 0; tap < 25; ++tap) {
        const int row = y / 2 + tap / 5 - 2, col = x / 2 + tap % 5 - 2;
        const float dy = static_cast<float>(row) - (static_cast<float>(y) / 2 - 0.25f);
        const float dx = static_cast<float>(col) - (static_cast<float>(x) / 2 - 0.25f);
        const FColorFloat32 p = at(stage1, col, row), q = at(stage2, col, row);
        const float difference = std::fabs(p.r - guide.r) + std::fabs(p.g - guide.g) + std::fabs(p.b - guide.b);
        const float weight = Exp(-k * std::sqrt(dy * dy + dx * dx)) / (difference / range + 1);
        weights += weight;
        luma += weight * p.b;
        sum += FColorFloat32(weight * q.r, weight * q.g, weight * q.b);
    }
    luma /= weights;

    auto encode = [&](float v) {
        return encoding.composed ? (v > 0 ? Power(v / encoding.level, 0.41666666f) : 0) * encoding.level : v;
    };
    float ratio = 1;
    if (luma > 0) ratio = (encode(std::max(0.0f, blue)) + 5) / (encode(luma) + 5);
    // Darkening fades out between 11000 and 14000: at 12500 a ratio of 0.8 becomes 0.9.
    if (!encoding.composed && luma > 0 && blue >= 11000 && ratio < 1)
        ratio = (ratio - 1) * (1 - std::min(1.0f, (blue - 11000) / 3000)) + 1;
    const FColorFloat32 own = at(stage1, x / 2, y / 2);
    // m is nearly 1 for greys and sinks towards 0.7 where blue is weak beside red and green.
    // Ratios below 1 are shrunk through their reciprocal: with an m of 0.7, 2 becomes 1.7 and 0.5
    // becomes 1 / 1.7.
    const float e = Exp((own.r + own.g - 2 * own.b) / std::max(0.0001f, own.b) * -4 + 7), m = 1 - 0.3f / (e + 1);
    ratio = ratio >= 1 ? (ratio - 1) * m + 1 : 1 / ((1 / ratio - 1) * m + 1);

    auto store = [&](float v) {
        return std::min(65535.0f, std::floor(encode(std::clamp(v / weights, 0.0f, 65535.0f)) + 0.5f));
    };
    return {{store(sum.r), store(sum.g), store(sum.b)}, std::clamp(ratio, 0.001f, 1000.0f)};
}
