#pragma once

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

// What the settings of a request mean to each stage, on the processor and on the GPU; each stands with its stage.
// Pictures and maps are for the caller to add.

Zt7Stage2ProcParams Stage2RecordOf(const FIPERequest& request);
