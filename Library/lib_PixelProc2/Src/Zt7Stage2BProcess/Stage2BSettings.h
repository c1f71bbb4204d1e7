#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"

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

// Strengths of stage 2B, from what the record holds already: image size, colour mode, ISO gain, reduction and flags.
void SetParameterStage2BCPU(Zt7Stage2BProcParams& params, int noiseStep);
void SetParameterStage2BGPU(Zt7Stage2BProcParams& params, int noiseStep);
void SetParameterStage2BMXDCPU(Zt7Stage2BProcParams& params, int noiseStep);  // composed pictures
void SetParameterResidualSlider(Zt7Stage2BProcParams& params, int residualStep);
