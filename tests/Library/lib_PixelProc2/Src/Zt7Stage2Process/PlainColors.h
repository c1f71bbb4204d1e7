/*
 * Works out one pixel at a time, in plain scalar code, what the tests expect of the eight-lane
 * colour blending. PlainBlend measures how bright and how strongly coloured a pixel is, turns that
 * into a share of the original to keep, and mixes the original, a version drawn towards grey and
 * the fully corrected colour by it. PlainClip is separate and only limits outliers. PlainBlend's
 * results are compared for equality, so the order and type of its float operations matter.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/RawColorBlending.h"

// The colour work of a pixel, step by step.

inline float PlainPower(float x, float y) { return x > 0 ? Power(x, y) : y == 0 ? 1.0f : 0.0f; }

// Compositions are blended only with a divisor.
inline FColorFloat32 PlainBlend(const FColorFloat32& c, const DevelopJob& job, const FColorMatrix& given,
                                float divisor = 0) {
    static constexpr int32_t kLevels[] = {0, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096};
    static constexpr double kExponents[] = {15, 15, 8, 5, 3, 2.5, 3.25, 4, 4, 4};
    static const PixAdaptLUT exponents(kExponents, kLevels, 10, 4096);
    static const TanhLUT shrink = MakeTanhLUT(4, 0.8, 16);
    const bool composed = job.m_Settings.m_bComposed;
    auto gained = [&](float v) { return composed ? v : v * job.m_Capture.m_fISOGain; };
    if (job.m_Settings.m_bBnW) return {gained(c.r), gained(c.g), gained(c.b)};
    // Each group of three adds up to 1, as in 0.7897 + 0.1761 + 0.0342, and in the product below
    // it acts on the colour before given does.
    constexpr FColorMatrix kPaler(0.7897, 0.1761, 0.0342, 0.0897, 0.8761, 0.0342, 0.0897, 0.1761, 0.7342);
    const FColorMatrix matrix = composed ? given * kPaler : given;
    if (composed && divisor == 0) {
        auto limit = [&](float v) { return std::clamp(v, 0.0f, 28672.0f); };
        return matrix * FColorFloat32(limit(c.r), limit(c.g), limit(c.b));
    }

    const float exponent = exponents.At({c.r / 14335 * 4095, c.g / 14335 * 4095, c.b / 14335 * 4095});
    const bool old = job.m_Settings.m_uiCameraType == 22;
    const float knee = old ? 200 : 150, bright = std::max({c.r, c.g, c.b}) / (divisor > 0 ? divisor : 1) *
                                                 (old || job.m_Geometry.m_uiISOReduction >= 2 ? 4 : 1);
    // The step runs from 1 at the knee or below up to 900, and t is 1 - step / 900. Step 450 gives
    // t = 0.5 and keep 0.5^8, about 0.004, or 0.5^4 = 0.0625 if old.
    const double step = RoundHalfUp(std::clamp(static_cast<double>(bright) - knee, 1.0, 900.0));
    const float t = (4.0f - static_cast<float>(step) * 0.0033333334f - 1.0f) / 3.0f;
    float keep = step == 900 ? 0 : (static_cast<float>(std::pow(t, old ? 4.0 : 8.0) * 3 + 1) - 1.0f) / 3.0f;

    const FColorFloat32 hsv = RGB2HSV({std::fabs(c.r), std::fabs(c.g), std::fabs(c.b)});
    float weights = 0, strength = 0;
    // The hue falls between two of seven points a sixth apart, which share it linearly: 1/12 takes
    // half of 0 and half of 0.7, so 0.35.
    for (int i = 0; i < 7; ++i) {
        constexpr float kStrengths[] = {0, 0.7f, 1, 0.5f, 0, 1, 0};
        const float weight = 1 - std::min(1.0f, 6 * std::fabs(static_cast<float>(i / 6.0) - hsv.r));
        weights += weight;
        strength += weight * kStrengths[i];
    }
    const float q = std::min(knee, bright) / knee;
    keep *= 1 - hsv.g * (q * q);
    keep *= PlainPower(PlainPower(strength / weights, q * q), hsv.g);
    // beta undoes the exponent and is keep again but for rounding: keep 0.5 with exponent 8 gives
    // alpha 0.004 and beta 0.5, so such a pixel is about half pale, half corrected.
    const float alpha = PlainPower(std::clamp(keep, 0.0f, 1.0f), exponent), beta = PlainPower(alpha, 1 / exponent);

    const FColorFloat& digital = job.m_Capture.m_cfDigitalISOGain;
    // Negative values survive only in single exposures with a digital gain above 1 in some
    // channel; elsewhere they are cut to 0 before the matrix.
    const bool signedNoise = !composed && std::max({digital.r, digital.g, digital.b}) > 1;
    auto positive = [&](float v) { return signedNoise ? v : std::max(0.0f, v); };
    const FColorFloat32 own(positive(c.r), positive(c.g), positive(c.b)), full = matrix * own;
    auto lookUp = [&](double i) {
        const auto at = static_cast<int>(std::min(std::fabs(i), 1023.0));
        return i < 0 ? -shrink[at] : shrink[at];
    };
    auto darker = [&](float v) { return v * 16 - lookUp(RoundHalfUp(v * 16)) * 16; };
    const FColorFloat32 u(darker(full.r), darker(full.g), darker(full.b));
    const double grey = std::floor(RoundHalfUp((u.g + u.g + u.r) + u.b) / 4);
    auto mix = [&](float shrunk, float corrected, float before) {
        const float pale = shrunk / 16 - lookUp(RoundHalfUp(shrunk) - grey);
        return gained((1 - alpha) * (beta * pale + (1 - beta) * corrected) + alpha * before);
    };
    return {mix(u.r, full.r, own.r), mix(u.g, full.g, own.g), mix(u.b, full.b, own.b)};
}

// Channel 1 or 2 of a pixel in YUV, kept between the second smallest and the second largest of its 49 neighbours.
inline float PlainClip(const FPixmapTemplate<FPixelClassFlt32RGB>& yuv, int x, int y, int channel) {
    std::vector<float> near;
    auto at = [&](int col, int row) {
        const FPixelClassFlt32RGB* pixels = yuv.GetRowPtr(std::clamp(row, 0, yuv.GetRows() - 1));
        return (&pixels[std::clamp(col, 0, yuv.GetCols() - 1)].r)[channel];
    };
    // The 7 x 7 square includes the pixel itself, and places beyond the edge repeat the border.
    for (int i = 0; i < 49; ++i) near.push_back(at(x + i % 7 - 3, y + i / 7 - 3));
    std::ranges::sort(near);
    return std::clamp(at(x, y), near[1], near[47]);
}
