#include "Library/lib_OpenCLApp/Src/GPUAvailable.h"

// The stages run on the processor only: no device can take them.
void CheckGPUAvailable(FPixelProc2::GPUAvailableParams& params, char*) { params.result = 0; }
