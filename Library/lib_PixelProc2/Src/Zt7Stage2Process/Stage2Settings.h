#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"

// Highlight neutralisation, colour correction, chromatic aberration.
struct Zt7Stage2ProcParams {
    unsigned char* m_pScratch = nullptr;
    uint64_t m_uiScratchSize = 0;
    bool m_bReducedRes = false;
    bool m_bLoupe = false;
    bool m_bZoom = false;
    FRect m_rcArea;
    FSize m_szImage;
    float m_fPGAGain = 1;
    float m_fRequestValue = 1;  // sensor ISO / 100
    FColorFloat32 m_cfDigitalISOGain = {1, 1, 1};
    FColorFloat m_cfWhiteBalanceGains;
    FColorMatrix m_mtxColor;
    float m_ISOGain = 1;  // capture ISO / 100
    float m_fHighlightBlend = 0;
    bool m_bBnW = false;
    FColorFloat32 m_cfColorMixing;
    FRect m_rcActiveArea;
    FPixelProc2::CACorrectionData m_CACorrection;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
    const FPixmapTemplate<FPixelClassFlt32Mono>* m_pDivisorMap = nullptr;  // of a composition, for its colour blending
    FRect m_rcInGhostMap;  // where the picture lies in it; empty: all over it, a loupe and a zoom at m_rcArea
    const std::atomic<bool>* m_pCancel = nullptr;
    bool m_bHighlightBypass = false;
    float m_fSatThreshold = 0;
    bool m_bComposed = false;
    uint32_t m_uiISOReduction = 1;
    uint32_t m_uiCameraType = 0;
    uint64_t m_ullCamfileVersion = 0;
    FUnicodeStr m_usText;  // colour mode
    const class FCamdata* m_pCamData = nullptr;
};

// `colors` is the matrix of the white balance, taken to the colour mode. Composed pictures have one brightness at any
// ISO, so their highlights are judged without gains.
Zt7Stage2ProcParams Stage2ParamsOf(const FPixelProc2::ProcessingParams& capture, const FColorMatrix& colors,
                                   bool composed);

// How the user wants lateral chromatic aberration corrected.
struct CASettings {
    bool m_bOn = false;
    bool m_bAutomatic = false;
    float m_fScale = 0;
    float m_fRedScale = 0;
    float m_fBlueScale = 0;
};
// Finds the lens's coefficients, limits the scales and answers the largest displacement in pixels; switches the
// correction off when it knows nothing of the lens.
using PrepareCACorrection = float (*)(const FRect& area, float& redScale, float& blueScale,
                                      const FPixelProc2::LensDetails& lens, FPixelProc2::CACorrectionData& ca);
// Without a `prepare` routine there is no correction.
FPixelProc2::CACorrectionData SetCAParameter(const FCamdata& data, const CASettings& settings,
                                             const FPixelProc2::LensDetails& lens, bool monochrome,
                                             PrepareCACorrection prepare);
