#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

// The strengths of stage 2B for each noise step.
constexpr float kResidualPower[5] = {0.05f, 0.13f, 0.25f, 0.33f, 0.5f};
constexpr float kResidualLevel[5] = {0, 5, 10, 15, 20};  // of composed and of reduced pictures
constexpr float kFullSizeScaling[5] = {0.2f, 0.125f, 0.1f, 0.075f, 0.05f};
constexpr float kFullSizeScalingGPU[5] = {0.2f, 0.5f, 1, 1.2f, 2};
constexpr float kHalfSizeScaling[5] = {0.2f, 1, 2, 3, 4};
constexpr float kHalfSizeScalingNoisy[5] = {0.2f, 0.5f, 1, 1.2f, 2};  // from ISO 800 on

float LumaNRStrength(int level, float isoGain) {
    constexpr float kGains[] = {4, 5, 6.4f, 8, 10, 12.5f, 16, 20, 25, 32, 40, 50};
    constexpr float kStrengths[3][std::size(kGains) + 1] = {
        {0.425f, 0.417f, 0.408f, 0.4f, 0.392f, 0.383f, 0.375f, 0.367f, 0.358f, 0.35f, 0.342f, 0.333f, 0.325f},
        {0.75f, 0.733f, 0.717f, 0.7f, 0.683f, 0.667f, 0.65f, 0.633f, 0.617f, 0.6f, 0.583f, 0.567f, 0.55f},
        {0.825f, 0.817f, 0.808f, 0.8f, 0.792f, 0.783f, 0.775f, 0.767f, 0.758f, 0.75f, 0.742f, 0.733f, 0.725f}};
    if (level < 1) return 0;
    if (level > 3) return 0.9f;
    // Gains between the camera's own steps have the last strength; so have those below 4, but at level 1.
    if (level == 1 && isoGain < kGains[0]) isoGain = kGains[0];
    return kStrengths[level - 1][std::ranges::find(kGains, isoGain) - kGains];
}

void SetParameterStage2B(Zt7Stage2BProcParams& params, int level, const float* fullSizeScaling) {
    constexpr float kFactors[5] = {1, 1, 1.2f, 1.5f, 2};
    level = std::clamp(level, 0, 4);
    const bool low = params.m_eImageSize == IMAGE_SIZE_LOW, noisy = params.m_fISOGain >= 8;
    params.m_fLumaNRstrength = LumaNRStrength(level, params.m_fISOGain);
    params.m_fNoiseScaling = (!low ? fullSizeScaling : noisy ? kHalfSizeScalingNoisy : kHalfSizeScaling)[level];
    params.m_fResidualPower = kResidualPower[level];
    if (params.m_uiISOReduction > 1) {
        params.m_fResidualLevel = kResidualLevel[level];
        return;
    }
    const float gain = low ? std::log(params.m_fISOGain) : std::log2(params.m_fISOGain);
    params.m_fResidualLevel = (16 - 15 * gain * gain / 36) * kFactors[level];
    if (low) params.m_fResidualLevel /= 2;
    if (!low && noisy && !params.m_bBnW) params.m_fResidualLevel *= 1.5f;
}

}  // namespace

void SetParameterStage2BCPU(Zt7Stage2BProcParams& params, int noiseStep) {
    SetParameterStage2B(params, noiseStep, kFullSizeScaling);
}

void SetParameterStage2BGPU(Zt7Stage2BProcParams& params, int noiseStep) {
    SetParameterStage2B(params, noiseStep, kFullSizeScalingGPU);
}

void SetParameterStage2BMXDCPU(Zt7Stage2BProcParams& params, int noiseStep) {
    constexpr float kStrengths[5] = {0, 0.25f, 0.5f, 0.65f, 0.8f};
    const int level = std::clamp(noiseStep, 0, 4);
    params.m_fLumaNRstrength = kStrengths[level];
    params.m_fResidualPower = kResidualPower[level];
    params.m_fNoiseScaling = kFullSizeScaling[level];
    params.m_fResidualLevel = kResidualLevel[level];
}

void SetParameterResidualSlider(Zt7Stage2BProcParams& params, int residualStep) {
    constexpr float kReduced[7] = {0, 0.1f, 0.3f, 0.5f, 0.9f, 1.8f, 2.8f};
    constexpr float kMonochrome[7] = {0, 0.1f, 0.2f, 0.3f, 1, 1.25f, 1.5f};
    constexpr float kColor[7] = {0, 0, 0, 0, 1, 1.25f, 1.5f};
    constexpr float kComposedColor[7] = {0, 0.05f, 0.05f, 0.1f, 1, 1.25f, 1.5f};
    const int level = std::clamp(residualStep, 0, 6);
    const bool portrait = params.m_usColorMode == "Portrait";
    if (!params.m_bComposed && params.m_uiISOReduction > 1) {
        params.m_fResidualSlider = kReduced[level];
    } else if (params.m_bBnW) {
        params.m_fResidualSlider = kMonochrome[level] * (portrait && !params.m_bComposed ? 0.8f : 1);
    } else {
        params.m_fResidualSlider =
            (params.m_bComposed ? kComposedColor : kColor)[level] * (portrait || params.m_fISOGain > 8 ? 0.75f : 1);
    }
}
