/*
 * Turns the sliders, ISO gain and picture size of a job into the numbers stage 2B works with.
 * Stage2BParamsOf works out the preview scale and the residual slider, then lets one of three
 * setters fill in the strengths, by whether the picture is composed and whether the GPU will
 * filter it. The setters look values up by noise step in tables of five, so a step has to lie in 0
 * to 4.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"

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
    // A gain that isn't listed makes find return the end, index 12, which is the extra thirteenth
    // column: at level 2, gain 8 gives 0.7 and gain 9 gives 0.55.
    return kStrengths[level - 1][std::ranges::find(kGains, isoGain) - kGains];
}

void SetParameterStage2B(const DevelopJob& job, Zt7Stage2BProcParams& params, const float* fullSizeScaling) {
    constexpr float kFactors[5] = {1, 1, 1.2f, 1.5f, 2};
    const int level = NoiseStep(job.m_Values.m_dLuma);
    const float isoGain = job.m_Capture.m_fISOGain;
    const bool low = job.m_Settings.IsLow(), noisy = isoGain >= 8;
    params.m_fLumaNRstrength = LumaNRStrength(level, isoGain);
    params.m_fNoiseScaling = (!low ? fullSizeScaling : noisy ? kHalfSizeScalingNoisy : kHalfSizeScaling)[level];
    params.m_fResidualPower = kResidualPower[level];
    // Reduced pictures stop here: their level goes by the noise step alone, without gain or size.
    // GetNoiseScaling passes over the scaling just set for them.
    if (job.m_Geometry.m_uiISOReduction > 1) {
        params.m_fResidualLevel = kResidualLevel[level];
        return;
    }
    const float gain = low ? std::log(isoGain) : std::log2(isoGain);
    // Falls with the square of the logarithm: at full size gain 1 gives 16 and gain 64 gives 1,
    // before the factor. Gain 8 at noise step 3 gives 12.25 * 1.5 = 18.375, which the last line
    // raises to 27.5625 for colour.
    params.m_fResidualLevel = (16 - 15 * gain * gain / 36) * kFactors[level];
    if (low) params.m_fResidualLevel /= 2;
    if (!low && noisy && !job.m_Settings.m_bBnW) params.m_fResidualLevel *= 1.5f;
}

}  // namespace

void SetParameterStage2BCPU(const DevelopJob& job, Zt7Stage2BProcParams& params) {
    SetParameterStage2B(job, params, kFullSizeScaling);
}

void SetParameterStage2BGPU(const DevelopJob& job, Zt7Stage2BProcParams& params) {
    SetParameterStage2B(job, params, kFullSizeScalingGPU);
}

// Goes by the noise step alone, whatever the ISO gain, and shares the residual levels of reduced
// pictures.
void SetParameterStage2BMXDCPU(const DevelopJob& job, Zt7Stage2BProcParams& params) {
    constexpr float kStrengths[5] = {0, 0.25f, 0.5f, 0.65f, 0.8f};
    const int level = NoiseStep(job.m_Values.m_dLuma);
    params.m_fLumaNRstrength = kStrengths[level];
    params.m_fResidualPower = kResidualPower[level];
    params.m_fNoiseScaling = kFullSizeScaling[level];
    params.m_fResidualLevel = kResidualLevel[level];
}

void SetParameterResidualSlider(const DevelopJob& job, Zt7Stage2BProcParams& params) {
    constexpr float kReduced[7] = {0, 0.1f, 0.3f, 0.5f, 0.9f, 1.8f, 2.8f};
    constexpr float kMonochrome[7] = {0, 0.1f, 0.2f, 0.3f, 1, 1.25f, 1.5f};
    constexpr float kColor[7] = {0, 0, 0, 0, 1, 1.25f, 1.5f};
    constexpr float kComposedColor[7] = {0, 0.05f, 0.05f, 0.1f, 1, 1.25f, 1.5f};
    const int level = ResidualStep(job.m_Values.m_dResidual);
    const bool composed = job.m_Settings.m_bComposed, portrait = job.m_Settings.m_usColorModeName == "Portrait";
    if (!composed && job.m_Geometry.m_uiISOReduction > 1) {
        params.m_fResidualSlider = kReduced[level];
    } else if (job.m_Settings.m_bBnW) {
        params.m_fResidualSlider = kMonochrome[level] * (portrait && !composed ? 0.8f : 1);
    } else {
        // Portrait and a gain above 8 share one reduction, so both together still give 0.75: step
        // 5 becomes 1.25 * 0.75 = 0.9375.
        params.m_fResidualSlider =
            (composed ? kComposedColor : kColor)[level] * (portrait || job.m_Capture.m_fISOGain > 8 ? 0.75f : 1);
    }
}

Zt7Stage2BProcParams Stage2BParamsOf(const DevelopJob& job, bool onGPU) {
    Zt7Stage2BProcParams params;
    const WorkGeometry& geometry = job.m_Geometry;
    auto scale = [](int reduced, int whole) { return static_cast<float>(static_cast<double>(reduced) / whole); };
    // The smaller scale counts: 1000 of 4000 rows and 1600 of 6000 columns give 0.25 / 2 = 0.125.
    // Dividing as whole numbers would yield 0.
    params.m_fReduction = std::min(scale(geometry.m_rcReducedKeep.GetRows(), geometry.m_szWork.GetRows()),
                                   scale(geometry.m_rcReducedKeep.GetCols(), geometry.m_szWork.GetCols())) /
                          2;
    SetParameterResidualSlider(job, params);
    // Composed is asked first, so such a picture gets the same strengths whether or not the GPU is
    // used.
    if (job.m_Settings.m_bComposed) {
        SetParameterStage2BMXDCPU(job, params);
    } else if (onGPU) {
        SetParameterStage2BGPU(job, params);
    } else {
        SetParameterStage2BCPU(job, params);
    }
    return params;
}
