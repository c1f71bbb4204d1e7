/*
 * Models the output transform in plain steps, as a reference for tests. Tables makes up smooth
 * lookup tables and hands them out through Get; PlainTransform sends one pixel at a time through
 * levels, gains, retinex, tone curve, editor curve, matrix and gamma. Monochrome pixels leave this
 * path at the end for grain and tint. Along the way the object counts brightness in sums, which
 * grow from call to call, so a new picture needs a new object.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/TransformColor/ProcessToOutput.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

// The output transform, one pixel after the other and step by step.
namespace plain {

using namespace FPixelProc2;

using Sums = std::array<int64_t, 128>;

struct Tables {
    std::vector<uint16_t> tone, editor, gamma;
    std::vector<int32_t> retinex;

    // Each with another curve for each channel, or with one for all.
    Tables(bool channelsDiffer, int white) : tone(3 * 65536), editor(3 * 65536), gamma(65536), retinex(65536) {
        for (size_t i = 0; i < 65536; ++i) {
            for (size_t c = 0; c < 3; ++c) {
                // The channels get the powers 0.7, 0.8 and 0.9, so a mix-up of channels shows in
                // the result.
                const double power = channelsDiffer ? 0.7 + 0.1 * static_cast<double>(c) : 0.8;
                // The tone curve is full at 16384 and level from there on.
                const double part = std::min(static_cast<double>(i) / 16384, 1.0);
                tone[c * 65536 + i] = static_cast<uint16_t>(65535 * std::pow(part, power));
                editor[c * 65536 + i] =
                    static_cast<uint16_t>(65535 * std::pow(static_cast<double>(i) / 65535, power + 0.4));
            }
            gamma[i] = static_cast<uint16_t>(static_cast<double>(i) * white / 65535);
            // The index is read as a signed number. 0 gives 256, a gain of 1; 8000 gives 256 * e =
            // 696; indices from 32768 on are negative and give gains below 1.
            retinex[i] = CutHalfUp(256 * std::exp(static_cast<int16_t>(i) / 8000.0));
        }
    }
    // Passes pointers into the vectors, so keep the Tables object alive while the result is in
    // use. Both gamma places get the same table.
    OutputTables Get() const { return {tone.data(), editor.data(), retinex.data(), gamma.data(), gamma.data()}; }
};

inline int Cut(double value, double most = 65535) { return static_cast<int>(std::clamp(value, 0.0, most)); }

// One pixel after the other, step by step.
struct PlainTransform {
    const OutputTables& tables;
    const OutputMatrices& matrices;
    const OutputSettings& settings;
    const ComposedLevels* levels;  // of composed pictures, else null
    int white;
    Sums sums = {};

    // gain counts in 256ths. Without levels it is applied in whole numbers, 1000 * 300 >> 8 =
    // 1171. Composed pictures use a softened gain: 512 gives 2^(1/2.4) = 1.335, so 1000 becomes
    // 1335, and 32766 is the most.
    void ApplyRetinex(double& value, int gain) const {
        if (!levels) {
            value = std::clamp((static_cast<int>(value) * gain) >> 8, 0, 65535);
            return;
        }
        value = std::min(value, 32767.0);
        value = std::floor(std::min(value * std::pow(gain / 256.0, 1 / 2.4) + 0.5, 32766.0));
    }

    // Composed pictures get a matrix for each pixel, which takes back saturation where the colour
    // is already strong; others share one fixed matrix.
    FColorMatrix GetMatrix(const double (&v)[3]) const {
        if (!levels) return matrices.m_mtxOutput;
        const double r = v[0] / 32767, g = v[1] / 32767, b = v[2] / 32767;
        const double strength =
            std::hypot(-0.169 * r - 0.331 * g + 0.5 * b, 2.125 * (0.5 * r - 0.419 * g - 0.081 * b)) / 0.707107;
        // t runs from 0 at a strength of 0.85 to 1 at a strength of 1. The smooth step below turns
        // it into a saturation from 1 down to 0.85; t = 0.5 gives 0.85 + 0.15 * 0.25 * 2 = 0.925.
        const double t = std::clamp((strength - 0.85) / 0.15, 0.0, 1.0);
        return matrices.m_mtxSaturation * GetSaturationMatrix(0.85 + 0.15 * (1 - t) * (1 - t) * (1 + 2 * t)) *
               matrices.m_mtxConversion;
    }

    FColorInt operator()(const FPixelClass48RGB& pixel, const int16_t* retinex) {
        const bool mono = settings.m_bBnW;
        // Monochrome pixels carry their grain in the blue channel, centred on 32767: 33767 is a
        // grain of 1. The first channel stands in for blue below.
        const float grain = settings.m_bGrain ? static_cast<float>(pixel.b - 32767) / 1000 : 0;
        double v[3] = {double(pixel.r), double(pixel.g), double(mono ? pixel.r : pixel.b)};
        const double gains[] = {settings.m_cfGains.r, settings.m_cfGains.g, settings.m_cfGains.b};
        for (int c = 0; c < 3; ++c) {
            // Stretches the range from low to high to 0 to 16384: with 100 and 8292 the factor is
            // 2, and 4196 becomes 8192. Brighter values go on up to 32767.
            if (levels) v[c] = Cut((v[c] - levels->m_dLow) * (16384 / (levels->m_dHigh - levels->m_dLow)), 32767);
            if (!mono) v[c] = Cut(v[c] * gains[c]);
            if (retinex) ApplyRetinex(v[c], tables.m_Retinex[static_cast<uint32_t>(*retinex)]);
            v[c] = tables.m_Tone.GetChannel(c)[static_cast<int>(v[c])];
        }
        // Counted after the tone curve but before the editor, so edits do not change the sums.
        // Each pixel adds three counts, in monochrome three times the same one; two of 256 levels
        // share a place.
        for (double value : v) {
            const int level = tables.m_Gamma[static_cast<uint32_t>(mono ? v[0] : value)];
            ++sums[static_cast<size_t>(white == 255 ? level : level >> 8) / 2];
        }
        for (int c = 0; c < 3; ++c) v[c] = tables.m_ToneCurveEditor.GetChannel(c)[static_cast<int>(v[c])];
        const FColorMatrix matrix = GetMatrix(v);
        int out[3];
        for (int c = 0; c < 3; ++c) {
            // The matrix works in 4096ths, and 2048 is the half that makes the shift by 12 round
            // to the nearest.
            int sum = 2048;
            for (int i = 0; i < 3; ++i) sum += CutHalfUp(matrix.m[3 * c + i] * 4096) * static_cast<int>(v[i]);
            out[c] = tables.m_Gamma[static_cast<uint32_t>(std::clamp(sum >> 12, 0, 65535))];
        }
        if (!mono) return {out[0], out[1], out[2]};
        // Grain is strongest at mid grey and vanishes at black and white. The divisors are 127 *
        // 128 and 32767 * 32768, so the amplitude peaks at about 1 for 8 bits and 256 for 16 bits.
        const double room = double(white - out[0]) * out[0];
        const float amplitude = white == 255 ? std::sqrt(static_cast<float>(room / 16256))
                                             : std::sqrt(static_cast<float>(room / 1073709056)) * 256;
        const int y = std::clamp(out[0] + static_cast<int>(grain * amplitude), 0, 65535);
        // In monochrome the second and third gains are not gains but the tint: 0.1 with a white of
        // 255 gives a Cb of 12.8.
        const double center = white == 255 ? 128 : 32768, Cb = center * gains[1], Cr = center * gains[2];
        return {Cut(y + 1.401686f * Cr - 0.0009267f * Cb, white), Cut(y - 0.3436f * Cb - 0.71416f * Cr, white),
                Cut(y + 1.7721f * Cb + 0.00099022f * Cr, white)};
    }
};

}  // namespace plain
