#pragma once

#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"

// The statistics of a composition: three frames at sensor ISO 200, each exposed a quarter as long as the one before,
// and an absent one among them.
class FrameSeries {
public:
    FrameSeries() : m_adHigh(kFrameWeights), m_adLow(kFrameWeights) {
        MakeFrameWeights(9000, 2, m_adHigh.data(), m_adLow.data());
        m_Frames = {m_afKeys, m_adRatios, m_adHigh.data(), m_adLow.data(), 2};
    }
    const FrameStatistics& Get() const { return m_Frames; }

private:
    static constexpr float kAbsent = std::numeric_limits<float>::max();
    const float m_afKeys[FrameStatistics::kMostFrames] = {1,       kAbsent, 4,       16,      kAbsent,
                                                          kAbsent, kAbsent, kAbsent, kAbsent, kAbsent,
                                                          kAbsent, kAbsent, kAbsent, kAbsent, kAbsent};
    const double m_adRatios[FrameStatistics::kMostFrames] = {0.9, 0, 3.6, 14.4};  // scaled to the result
    std::vector<double> m_adHigh, m_adLow;
    FrameStatistics m_Frames;
};
