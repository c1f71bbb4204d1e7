#pragma once

#include <array>
#include <optional>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueFilter.h"

// Weighs every pixel of the window by itself, where there is no histogram filter for the picture.
class BilateralFilterMonoZt7 : public BlueFilter {
public:
    BilateralFilterMonoZt7(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling, int windowSize);
    // For a composition of several frames.
    BilateralFilterMonoZt7(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                           const FrameStatistics& frames);

    FRect GetArea(int cols, int rows) const override { return {m_iHalf, m_iHalf, cols - m_iHalf - 1, rows - 4}; }
    void Filter(const BlueTile& tile, const FRect& area, Work& work, float* target) const override;

private:
    Float8 GetScale(Float8 value) const;

    FPixelProc2::NoiseModelOf<double> m_Noise;
    float m_fNoiseScaling;
    int m_iHalf;
    std::optional<PresentFrames> m_Frames;
    static constexpr int kWeights = 355;  // from here on they are below a quarter, which doesn't count
    std::array<float, kWeights + 1> m_afWeights;
    std::array<float, 14383> m_afBoost;  // noise reduction is up to 16 times stronger in the dark
};
