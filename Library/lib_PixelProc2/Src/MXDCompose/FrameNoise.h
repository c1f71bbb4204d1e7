#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_PixelProc2/Src/Parameters/MXDCMPData.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// The noise of a composition of several frames: every frame has the sensor's noise, scaled by its exposure, and counts
// the more the less noise it has and the better it was exposed.

// The frames of a composition as its request keeps them. Borrowed for the call.
struct FrameStatistics {
    static constexpr int kMostFrames = MXDCMPData::kMostFrames;

    const float* m_pFrameRatioF = nullptr;     // exposure ratios; the largest float marks an absent frame
    const double* m_pFrameRatioD = nullptr;    // the same ratios, to work with
    const double* m_pHighWeightLUT = nullptr;  // 65536 weights by the brightest channel, for all frames but the last
    const double* m_pLowWeightLUT = nullptr;   // and by the darkest one, for all frames but the first
    float m_fSensorGain = 1;                   // against ISO 100; the tables are made with it
};

// Those of them that are present, in their order.
struct PresentFrames {
    int count = 0;
    double ratio[FrameStatistics::kMostFrames] = {};
    const double* highWeights = nullptr;
    const double* lowWeights = nullptr;
};

// Made once for a call, before any pixel. Without any frame present there is one of ratio 1.
PresentFrames CalculateVarCurrent(const FrameStatistics& frames);

// The variance of each channel at a colour of the composition, and of a single plane at a level; for one pixel or
// eight.
Color8 CalculateNoiseVar(const Color8& color, const FPixelProc2::ColorNoiseModelOf<double>& noise,
                         const PresentFrames& frames);
Float8 CalculateNoiseVar(Float8 level, const FPixelProc2::NoiseModelOf<double>& noise, const PresentFrames& frames);
inline FColorFloat32 CalculateNoiseVar(const FColorFloat32& color, const FPixelProc2::ColorNoiseModelOf<double>& noise,
                                       const PresentFrames& frames) {
    Color8 variance = CalculateNoiseVar(AllColor8(color), noise, frames);
    return {variance.r[0], variance.g[0], variance.b[0]};
}
inline float CalculateNoiseVar(float level, const FPixelProc2::NoiseModelOf<double>& noise,
                               const PresentFrames& frames) {
    return CalculateNoiseVar(AllFloat8(level), noise, frames)[0];
}
