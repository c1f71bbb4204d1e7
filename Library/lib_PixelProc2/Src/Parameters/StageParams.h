#pragma once

#include <atomic>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"
#include "Library/lib_PixelProc2/Src/Parameters/ProcessingParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "interface/EngineInterface.h"

// What the executor hands to the implementation of a stage, by value. Pointers are borrowed for the call.
//
// m_uiISOReduction is the factor by which high ISO made the picture smaller: 0 and 1 not at all, 2 to 4 by binning. A
// binned pixel has less noise, so the noise models need it. m_bComposed: of several frames. m_bBnW: black and white.

// Noise reduction on the chroma grid, and the retinex map.
struct Zt7Stage1ProcParams {
    FPixelProc2::NoiseParams m_NoiseParams;
    unsigned char* m_pScratch = nullptr;
    uint64_t m_uiScratchSize = 0;
    uint32_t m_uiSensorCode = 0;  // camera type: 22, 23, 24
    bool m_bReducedRes = false;   // a reduced picture of the whole image (preview)
    bool m_bLoupe = false;
    bool m_bZoom = false;
    FRect m_rcArea;  // processed area in the full image; places the region of a loupe or zoom request
    FColorFloat m_cfWhiteBalanceGains;
    float m_fReduction = 0.5f;
    float m_fBFNoiseScaling[3] = {};  // of the three bilateral passes
    bool m_bLongExposure = false;
    float m_fLongExposureStrength = 1;
    float m_fLevelValue = 0;  // 0 to 1, by the chroma slider
    float m_fSatThreshold = 0;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // of the preprocessing, or null
    bool m_bGCRemoval = false;                                       // ghost colours go
    FColorFloat m_cfSunlightWBGains;
    FColorFloat32 m_cfUnitColor = {1, 1, 1};
    const std::atomic<bool>* m_pCancel = nullptr;
    bool m_bComposed = false;
    uint32_t m_uiISOReduction = 1;
};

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

// Luma noise reduction, residual and sharp luma.
struct Zt7Stage2BProcParams {
    unsigned char* m_pScratch = nullptr;
    uint64_t m_uiScratchSize = 0;
    unsigned char* m_pSatMapUp = nullptr;  // room for the saturation map at full resolution, or null
    uint64_t m_uiSatMapUpSize = 0;
    bool m_bLoupe = false;
    bool m_bReducedRes = false;
    float m_fISOGain = 1;
    float m_fNoiseScaling = 0;
    float m_fLumaNRstrength = 0;
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    const std::atomic<bool>* m_pCancel = nullptr;
    float m_fResidualPower = 0;
    FUnicodeStr m_usColorMode;
    float m_fLumaIndex = 0;  // luma slider step
    float m_fReduction = 0;
    const FPixmapTemplate<FPixelClass8Mono>* m_pSatMapSrc = nullptr;
    float m_fHighlightBlend = 0;
    FRect m_rcArea;
    float m_fResidualSlider = 0;
    float m_fResidualLevel = 0;
    bool m_bComposed = false;
    uint32_t m_uiISOReduction = 1;
    float m_fSatThreshold = 0;
    bool m_bAdaptiveResidual = false;
    bool m_bBnW = false;
};

// Local contrast, sharpening, grain, and the cut to the output.
struct Zt7Stage3ProcParams {
    unsigned char* m_pWork = nullptr;
    uint64_t m_uiWorkFree = 0;
    FRect crop;            // relative to the active image
    FRect rActiveImage;    // the active image in the working image
    FRect m_rcImageArea;   // what the sensor keeps
    FRect m_rcZoomRect;    // what the sensor sees (the anchor of a zoom request)
    FRect m_rcWindowArea;  // the region of a zoom or loupe request
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    double m_dSharpness = 0;
    double m_dScaleX = 1;  // working columns and rows by those of the image area
    double m_dScaleY = 1;
    float m_fISOGain = 1;  // capture ISO / 100
    bool m_bBnW = false;
    double m_dDefaultSharpness = 2;
    FUnicodeStr m_usColorMode;
    bool m_bComposed = false;
    bool m_bGrain = false;
    double m_dGrainSize = 0;
    double m_dGrainSoftness = 0;
    FSize m_szOutSize;
    bool m_bReducedRes = false;
    bool m_bZoom = false;
    bool m_bLoupe = false;
    uint32_t m_uiMonoVariant = 1002;  // monochrome pictures may have another; no step asks for it
    uint32_t m_uiISOReduction = 1;
    int32_t m_iResidualLevel = 0;  // 0 to 6; below, local contrast is lowered
    FSize m_szExpectedImageSize;
    int32_t m_iRotation = 0;  // degrees, a multiple of 90
    FColorFloat m_cfColorMixing;
    FRect m_rcArea;  // the loupe's margins
    const std::atomic<bool>* m_pCancel = nullptr;
    float m_fSatThreshold = 0;
};
