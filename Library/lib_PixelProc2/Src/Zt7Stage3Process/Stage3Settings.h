#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageParams.h"

// What the steps of stage 3 are to do, on the processor and on a GPU.

// Whether only a part of the picture is at hand, for a loupe or at 1:1.
inline bool IsWindow(const Zt7Stage3ProcParams& params) { return params.m_bZoom || params.m_bLoupe; }

// Where the active image lies in the working image.
FRect ActiveImageOf(const Zt7Stage3ProcParams& params);

// The passes of local contrast, in their order: by the filter where they have a kernel, else by the wavelet.
std::vector<LCEData> LocalContrastOf(const Zt7Stage3ProcParams& params, const FRect& active);

SharpData SharpeningOf(Zt7Stage3ProcParams params);

// Tells the log when the request is cancelled.
bool IsCancelled(const Zt7Stage3ProcParams& params);
