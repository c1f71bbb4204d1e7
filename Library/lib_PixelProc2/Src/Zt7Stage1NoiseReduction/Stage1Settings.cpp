#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

Zt7Stage1ProcParams Stage1ParamsOf(const FPixelProc2::ProcessingParams& capture, const ImageScore& score) {
    Zt7Stage1ProcParams params;
    params.m_NoiseParams = capture.m_NoiseParams;
    params.m_NoiseParams.m_iISO = static_cast<int>(Limit(capture.m_fISOGain * 100, 0.0f, 1e9f));
    params.m_NoiseParams.m_fPGAGain = 1;
    params.m_cfWhiteBalanceGains = capture.m_cfWBGains;
    params.m_cfSunlightWBGains = capture.m_cfSunlightWBGains;
    std::ranges::copy(score.m_afBFNoiseScaling, params.m_fBFNoiseScaling);
    params.m_fLevelValue = score.m_fLevelValue;
    return params;
}

double SetParameterStage1(Zt7Stage1ProcParams& params, const ImageScore& score, uint32_t reduction, bool composed,
                          std::span<const double> frameValues, const FColorFloat& digitalISOGain) {
    if (reduction > 1) params.m_uiISOReduction = reduction;
    if (score.m_fScore > kLongExposure) {
        params.m_fLongExposureStrength = score.m_fStrength;
        params.m_bLongExposure = true;
    }
    params.m_bComposed = composed;
    if (composed) return MeanOfFrames(frameValues);
    if (digitalISOGain != FColorFloat(1)) params.m_cfUnitColor = {0.6f, 0.625f, 1};
    return 1;
}
