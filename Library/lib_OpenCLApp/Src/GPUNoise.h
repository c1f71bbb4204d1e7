#pragma once

#include <algorithm>

#include "Library/lib_OpenCLApp/Src/GPUStage.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"

inline GPUFloats<4> GPUNoise(const FPixelProc2::NoiseModelOf<double>& noise) {
    return {static_cast<float>(noise.c0), static_cast<float>(noise.c1), static_cast<float>(noise.c2), 0};
}

// What kernels want to know of a composition: how bright its frames are, 0 behind the last, and the sensor's gain.
inline GPUFloats<16> GPUFrames(const FrameStatistics& frames) {
    const PresentFrames present = CalculateVarCurrent(frames);
    GPUFloats<16> vector{};
    std::transform(present.ratio, present.ratio + present.count, vector.begin(),
                   [](double ratio) { return static_cast<float>(ratio); });
    vector.back() = frames.m_fSensorGain;
    return vector;
}
