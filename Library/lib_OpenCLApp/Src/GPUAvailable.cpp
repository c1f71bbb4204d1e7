/*
 * Prepares the asked device through the shared openCLApp and reports status 0 as 1, others as 0.
 */
#include "Library/lib_OpenCLApp/Src/GPUAvailable.h"

#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"

void CheckGPUAvailable(FPixelProc2::GPUAvailableParams& params, const char* logPath) {
    params.result = openCLApp.Prepare(params.platformIndex, params.deviceIndex, logPath) == 0;
    contex_initialized += params.result;
}
