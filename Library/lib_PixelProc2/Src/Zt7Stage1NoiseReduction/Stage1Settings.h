#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"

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

// What the capture alone determines of a stage's settings. Memory, maps, areas and flags are the caller's.
Zt7Stage1ProcParams Stage1ParamsOf(const FPixelProc2::ProcessingParams& capture, const ImageScore& score);
// The last of stage 1's settings. Answers the mean of the frame values of a composed picture, and 1 for a single one.
double SetParameterStage1(Zt7Stage1ProcParams& params, const ImageScore& score, uint32_t reduction, bool composed,
                          std::span<const double> frameValues, const FColorFloat& digitalISOGain);
