/*
 * Estimates the variance of a composed pixel by replaying how its frames are weighted.
 * CalculateVarCurrent first packs the ratios of the present frames; Combine then takes the
 * composed level back to each frame's own level and averages the scaled variances by the frames'
 * weights. Doubles come four to a vector, so eight pixels go through in two halves.
 */
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"

#include <algorithm>
#include <limits>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"

using namespace FPixelProc2;

PresentFrames CalculateVarCurrent(const FrameStatistics& frames) {
    PresentFrames present;
    for (int i = 0; i < FrameStatistics::kMostFrames; ++i)
        if (frames.m_pFrameRatioF[i] < std::numeric_limits<float>::max())
            present.ratio[present.count++] = frames.m_pFrameRatioD[i];
    // One frame keeps the weight sum from being zero, and a single frame reads neither table.
    if (present.count == 0) present.ratio[present.count++] = 1;
    present.highWeights = frames.m_pHighWeightLUT;
    present.lowWeights = frames.m_pLowWeightLUT;
    return present;
}

template <int channels>
static void Combine(const Float4 (&color)[channels], const NoiseModelOf<double> (&noise)[channels],
                    const PresentFrames& frames, Float4 (&variance)[channels]) {
    Double4 levels[channels], brightest, darkest;
    for (int c = 0; c < channels; ++c) {
        levels[c] = ToDouble4(color[c]);
        brightest = c == 0 || levels[c] > brightest ? levels[c] : brightest;
        darkest = c == 0 || levels[c] < darkest ? levels[c] : darkest;
    }
    Float4 weightSum[channels] = {}, sum[channels] = {};
    for (int i = 0; i < frames.count; ++i) {
        const double ratio = frames.ratio[i];
        const Float4 high =
            i + 1 < frames.count ? ToFloat4(FrameWeightsAt(frames.highWeights, brightest / ratio)) : Float4{} + 1;
        const Float4 low = i > 0 ? ToFloat4(FrameWeightsAt(frames.lowWeights, darkest / ratio)) : Float4{} + 1;
        for (int c = 0; c < channels; ++c) {
            // With ratio 4, level 8000 was 2000 in the frame, and the variance found there counts
            // 16 times.
            Double4 level = levels[c] / ratio;
            Float4 own = ToFloat4(noise[c].Variance(level) * (ratio * ratio));
            Float4 weight = 1 / own * high * low;
            weightSum[c] += weight;
            sum[c] += weight * own;
        }
    }
    // As `weight * own` leaves just the table weights, full table weights make this a harmonic
    // mean: variances 2 and 6 give 2 / (1/2 + 1/6) = 3.
    for (int c = 0; c < channels; ++c) variance[c] = sum[c] / weightSum[c];
}

Color8 CalculateNoiseVar(const Color8& color, const ColorNoiseModelOf<double>& noise, const PresentFrames& frames) {
    Float4 variance[2][3];
    for (int i = 0; i < 2; ++i)
        Combine({Half8(color.r, i), Half8(color.g, i), Half8(color.b, i)}, {noise.r, noise.g, noise.b}, frames,
                variance[i]);
    return {Join8(variance[0][0], variance[1][0]), Join8(variance[0][1], variance[1][1]),
            Join8(variance[0][2], variance[1][2])};
}

Float8 CalculateNoiseVar(Float8 level, const NoiseModelOf<double>& noise, const PresentFrames& frames) {
    Float4 variance[2][1];
    for (int i = 0; i < 2; ++i) Combine({Half8(level, i)}, {noise}, frames, variance[i]);
    return Join8(variance[0][0], variance[1][0]);
}
