/*
 * Estimates how much noise a pixel has when it was put together from several frames, or taken from
 * one. The frames that are present are first gathered into a short list; for a colour or a single
 * level that list then tells how much each frame counts at that brightness. One template does the
 * sums for three channels and for one.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseVariance.h"

#include <algorithm>
#include <limits>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

PresentFrames CalculateVarCurrent(const FrameStatistics& frames) {
    PresentFrames present;
    for (int i = 0; i < FrameStatistics::kMostFrames; ++i)
        if (frames.m_pFrameRatioF[i] < std::numeric_limits<float>::max())
            present.ratio[present.count++] = frames.m_pFrameRatioD[i];
    // Without any frame, one of ratio 1 stands in, so that the result is the plain variance of the
    // model and not 0 / 0.
    if (present.count == 0) present.ratio[present.count++] = 1;
    present.highWeights = frames.m_pHighWeightLUT;
    present.lowWeights = frames.m_pLowWeightLUT;
    return present;
}

// The weight of a level in one frame. Levels below 0 count as black.
static float WeightAt(const double* weights, double level) {
    return static_cast<float>(weights[static_cast<int>(Limit(level, 0.0, 65535.0))]);
}

template <int channels>
static void Combine(const float (&color)[channels], const NoiseModelOf<double> (&noise)[channels],
                    const PresentFrames& frames, float (&variance)[channels]) {
    float weightSum[channels] = {}, sum[channels] = {};
    const double brightest = *std::max_element(color, color + channels);
    const double darkest = *std::min_element(color, color + channels);
    for (int i = 0; i < frames.count; ++i) {
        const double ratio = frames.ratio[i];
        // The last frame has no upper weight and the first no lower one, so a lone frame never
        // reads the tables.
        const float high = i + 1 < frames.count ? WeightAt(frames.highWeights, brightest / ratio) : 1;
        const float low = i > 0 ? WeightAt(frames.lowWeights, darkest / ratio) : 1;
        for (int c = 0; c < channels; ++c) {
            double level = color[c] / ratio;
            // The model holds for the frame's own level; multiplying that by the ratio multiplies
            // its variance by the square.
            auto own = static_cast<float>((noise[c].c2 * level * level + (noise[c].c1 * level + noise[c].c0)) *
                                          (ratio * ratio));
            float weight = 1 / own * high * low;
            weightSum[c] += weight;
            sum[c] += weight * own;
        }
    }
    // As weight * own is high * low, this is a weighted harmonic mean: variances of 4 and 12 at
    // full weights give 2 / (1/4 + 1/12) = 6.
    for (int c = 0; c < channels; ++c) variance[c] = sum[c] / weightSum[c];
}

FColorFloat32 CalculateNoiseVar(const FColorFloat32& color, const ColorNoiseModelOf<double>& noise,
                                const PresentFrames& frames) {
    float variance[3];
    Combine({color.r, color.g, color.b}, {noise.r, noise.g, noise.b}, frames, variance);
    return {variance[0], variance[1], variance[2]};
}

float CalculateNoiseVar(float level, const NoiseModelOf<double>& noise, const PresentFrames& frames) {
    float variance[1];
    Combine({level}, {noise}, frames, variance);
    return variance[0];
}
