#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// What the reduction of colour noise makes of a job, and what it is lent for it.
struct Zt7Stage1ProcParams {
    ImageScore m_Score;                       // how strong it is
    FColorFloat32 m_cfUnitColor = {1, 1, 1};  // weighs the channels when lights are looked for, which stay
    float m_fReduction = 0.5f;                // half the scale of a small copy that is only measured
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // of the preprocessing, or null
    MEM_INFO m_Scratch;
};

// What follows from the job alone: the strengths and weights.
Zt7Stage1ProcParams SetParameterStage1(const DevelopJob& job);
