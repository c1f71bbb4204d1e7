#pragma once

#include <array>
#include <optional>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueFilter.h"

// Weighs every pixel of the window by itself, where there is no histogram filter for the picture.
class BilateralFilterMonoZt7 : public BlueFilter {
    static constexpr int kWeights = 355;  // from here on they are below a quarter, which doesn't count
    static constexpr float kRangeScale = 255.875f;

public:
    // The noise is taken for larger than it is, which filters more: in the dark by the most, at white by nothing. In
    // between the part of it grows with that power of the darkness. Compositions have it the other way round, and the
    // same for all brightnesses where their frames tell the noise.
    static constexpr float kMostBoost = 16, kBoostPower = 4, kComposedBoost = 1001;
    // Squared differences that are so many times the variance don't count.
    static constexpr float kMostDifference = (kWeights - 0.5f) / kRangeScale;

    BilateralFilterMonoZt7(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                           bool composed = false);
    // For a composition whose frames tell its noise.
    BilateralFilterMonoZt7(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                           const FrameStatistics& frames);

    bool m_bSkipColumns = false;  // leaves out every second column of a window
    // What the plane's pixels were multiplied by since the noise model held. Then it tells the noise, not the frames.
    const FPixmapTemplate<FPixelClassFlt32Mono>* m_pGainMap = nullptr;

    FRect GetArea(int cols, int rows) const override { return {m_iHalf, m_iHalf, cols - m_iHalf - 1, rows - 4}; }
    void Filter(const BlueTile& tile, const FRect& area, Work& work, float* target) const override;

private:
    Float8 GetScale(Float8 value) const;
    Float8 GetScale(Float8 value, Float8 undo) const;
    template <int step, class ScaleAt>
    void FilterWindows(const BlueTile& tile, const FRect& area, float* target, const ScaleAt& scaleAt) const;

    FPixelProc2::NoiseModelOf<double> m_Noise;
    float m_fNoiseScaling;
    std::optional<PresentFrames> m_Frames;
    std::array<float, kWeights + 1> m_afWeights;
    std::array<float, 14383> m_afBoost;  // by darkness
};
