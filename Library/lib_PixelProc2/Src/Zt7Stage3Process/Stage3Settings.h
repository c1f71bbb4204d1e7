#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// Local contrast, sharpening, grain, and the cut to the output: what the stage makes of a job, and what it is lent.
struct Zt7Stage3ProcParams {
    FRect rActiveImage;           // what becomes the output, in the working image
    FSize m_szOutSize;            // of the output that the job's cut is a part of, as the caller sees it,
    FSize m_szExpectedImageSize;  // and as the sensor lies, except for a zoom
    double m_dScaleX = 1;         // the frame's columns and rows by those of the sensor
    double m_dScaleY = 1;
    int32_t m_iResidualLevel = 0;     // 0 to 6; below, local contrast is lowered
    uint32_t m_uiMonoVariant = 1002;  // monochrome pictures may have another; no step asks for it

    MEM_INFO m_Scratch;
};

// All but the memory, which is for the caller to add.
Zt7Stage3ProcParams Stage3ParamsOf(const DevelopJob& job);

// What the steps of stage 3 are to do, on the processor and on a GPU.

// The passes of local contrast, in their order: by the filter where they have a kernel, else by the wavelet.
std::vector<LCEData> LocalContrastOf(const DevelopJob& job, const Zt7Stage3ProcParams& params);

SharpData SharpeningOf(const DevelopJob& job, const Zt7Stage3ProcParams& params);

// Tells the log, too.
bool IsStage3Cancelled(const DevelopJob& job);
