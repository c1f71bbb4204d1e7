#pragma once

#include <cstdint>

namespace FPixelProc2 {

struct GPUAvailableParams {
    uint8_t result;  // out: 1 when the GPU can develop
    int8_t deviceIndex;
    int8_t platformIndex;
};

}  // namespace FPixelProc2

// Whether the stages can run on that device. `logPath` names the GPU log. A device that is ready stays the one in use.
void CheckGPUAvailable(FPixelProc2::GPUAvailableParams& params, const char* logPath);
