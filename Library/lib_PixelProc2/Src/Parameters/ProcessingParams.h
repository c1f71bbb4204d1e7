#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// How strongly each stage reduces noise, from the ISO tables, the calibration data and the user's sliders.
struct NoiseParams {
    int32_t m_iISO = 0;  // 100 x the ISO gain in stage 1, the estimated ISO elsewhere
    float m_fISO = 0;
    float m_fPGAGain = 0;  // sensor ISO / 100
    float m_fIsoCol1 = 0;
    float m_fScale = 0;
    int32_t m_iKernelSize = 0;        // of the bilateral filters, odd
    bool m_bSubSampleKernel = false;  // those filters skip every other column
    float m_fNoiseScaling = 0;        // chroma slider step, 0 to 4
    int32_t m_iFixedValue = 0;
    float m_fAlpha = 0;
    float m_fEdgeMapScale = 0;
    float m_fEdgeMapLinShift = 0;
    float m_fEdgeMapStrength = 0;
    bool m_bEdgeMapNoiseModel = false;
    float m_fNoiseISOGain = 0;
    bool m_bEdgeMapDoMedianFilter = false;
    bool m_bEdgeMapDoDirectionalFilter = false;
    bool m_bEdgeMapDoSmoothEdge = false;
    bool m_bEdgeMapAccumulate = false;
    float m_fLocalMeanDecay = 0;
    int32_t m_iLocalMeanIters = 0;
    bool m_bFlagA = false;
    int32_t m_iResidualAnisoDiffIters2 = 0;
    int32_t m_iFixedOne = 0;
    int32_t m_iResidualAnisoDiffK2 = 0;
    float m_fAnisoLambda = 0;
    float m_fResidualAnisoDiffScaleNM = 0;
    float m_fIsoCol7 = 0;
    float m_fIsoCol8 = 0;
    float m_fResidualEpsilon = 0;
    float m_fIsoCol9 = 0;
    float m_fIsoCol10 = 0;
    float m_fIsoCol11 = 0;
    int32_t m_iAddCol6 = 0;
    float m_fAddCol4 = 0;
    float m_fAddCol5 = 0;
    FRect m_rcNoiseArea;
    float m_fSliderFactor = 0;
    int32_t m_iSliderWindow = 0;
    uint32_t m_uiSliderStep = 0;
    float m_fResidualRCPS_Threshold = 0;
    float m_fResidualRCPS_ThresholdMap = 0;
    float m_fResidualRCPS_Blending = 0;
    int32_t m_iPermSizeHalf = 0;
    float m_fLumaStepValue = 0;
    float m_fIsoCol12 = 0;
    float m_fSharpenLimit = 0;
    FColorFloat m_dColorNoiseModel[3];     // constant, linear and square term, scaled by the white balance
    FColorFloat m_dColorNoiseModelRaw[3];  // the same, unscaled
    float m_fColorNoiseMean[3] = {};
    uint32_t m_uiResetMode = 0;
    uint32_t m_uiFPNSuppression = 0;
    bool m_bBnW = false;
    FColorFloat m_cfNoiseWBGainsAlt;
    FColorFloat m_cfNoiseWBGains;
};

// What every stage starts from: white balance, colour matrices and exposure of the capture.
struct ProcessingParams {
    NoiseParams m_NoiseParams;
    FColorMatrix m_mtxWBColorCorrection;  // of the chosen white balance, times the ISO gain
    FColorFloat m_cfWBGains;              // green is 1
    FColorMatrix m_mtxAutoColorCorrection;
    FColorFloat m_cfAutoWBGains;
    FColorFloat m_cfSunlightWBGains;
    float m_fISOGain = 0;        // capture ISO / 100
    double m_fShutterSpeed = 1;  // seconds
    FColorFloat m_cfDigitalISOGain = {1, 1, 1};
};

}  // namespace FPixelProc2
