#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageSettings.h"

// What a quick display, which runs all stages in one go, is asked for.
struct QuickDisplaySettings {
    FUnicodeStr m_usWBName;
    FUnicodeStr m_usColorModeName;
    uint32_t m_uiCameraType = 0;
    uint16_t m_usFrames = 1;  // of a burst; 65535 stands for unknown
    uint32_t m_uiReduction = 1;
    bool m_bReducedRes = false;
    bool m_bLoupe = false;
    bool m_bZoom = false;
    bool m_bComposed = false;
    bool m_bMonochrome = false;
    float m_fHighlightBlend = 0;
    FColorFloat m_cfColorMixing;
    FSize m_szImage;
    FRect m_rcActiveArea;
    FPixelProc2::LensDetails m_Lens;
    CASettings m_CA;
    double m_dSaturation = 0;
    FColorSpace m_uiSourceSpace = 2;
    FColorSpace m_uiTargetSpace = 2;
    FColorFloat m_cfColorAdjust = {1, 1, 1};
    const std::atomic<bool>* m_pCancel = nullptr;
};

struct QuickDisplayParams {
    FUnicodeStr m_usWBDeveloped;
    FUnicodeStr m_usWBShooting;
    // Complete but for scratch memory, maps and switches, which are the caller's.
    Zt7Stage1ProcParams m_Stage1;
    Zt7Stage2ProcParams m_Stage2;
    OutputMatrices m_Matrices;
    FColorFloat m_cfOutputGains;
    double m_dContrastCompensation = 0;
};
QuickDisplayParams GetParamForQuickDis(const QuickDisplaySettings& settings,
                                       const FPixelProc2::ProcessingParams& capture, const FCamdata& data,
                                       PrepareCACorrection prepareCA);

// Scales the gains so that they leave the picture as bright as it is. A black picture has no brightness to keep.
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains);
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains);
