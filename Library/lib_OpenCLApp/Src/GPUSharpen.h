#pragma once

#include "Library/lib_OpenCLApp/Src/GPUStage.h"
#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"

// Sharpens a picture on the device as SharpenZt7 does on the processor, in place. `color` has three 16-bit channels a
// pixel, `sharpL` the luma detail. The stage runs a program that takes in Sharpen.cl.
void SharpenCorrZt7_GPU(const GPUStage& stage, const GPUBuffer& color, const GPUBuffer& sharpL, const FSize& size,
                        const SharpData& settings);
