#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// Luma noise reduction, residual and sharp luma: what the stage makes of a job, and what it is lent.
struct Zt7Stage2BProcParams {
    float m_fLumaNRstrength = 0;  // where it doesn't go by brightness
    float m_fNoiseScaling = 0;
    float m_fResidualPower = 0;  // only for the log
    float m_fResidualLevel = 0;
    float m_fResidualSlider = 0;
    float m_fReduction = 0;  // half of a preview's scale

    MEM_INFO m_Scratch;
    MEM_INFO m_SatMapUp;  // room for the saturation map at full resolution
    const FPixmapTemplate<FPixelClass8Mono>* m_pSatMapSrc = nullptr;
};

// All strengths; memory and map are for the caller to add. The GPU's filter counts the noise in another way.
Zt7Stage2BProcParams Stage2BParamsOf(const DevelopJob& job, bool onGPU);

// The steps of it: one of the first three, and the strength of the residual.
void SetParameterStage2BCPU(const DevelopJob& job, Zt7Stage2BProcParams& params);
void SetParameterStage2BGPU(const DevelopJob& job, Zt7Stage2BProcParams& params);
void SetParameterStage2BMXDCPU(const DevelopJob& job, Zt7Stage2BProcParams& params);  // composed pictures
void SetParameterResidualSlider(const DevelopJob& job, Zt7Stage2BProcParams& params);
