#pragma once

#include "Library/lib_OpenCLApp/Src/GPUStage.h"
#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"

// Local contrast on the device, as FPixelProc2::Zt7LCE_DWT and Zt7LCE enhance it on the processor and with the same
// settings. In place on `color`, a picture of that size with three 16-bit channels a pixel. The stage runs a program
// that takes in LocalContrast.cl.

// On six scales of the lightness, in the active image alone.
void Zt7LCE_GPU_Lab_Main(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const LCEData& settings);

// By what each pixel's luma differs from the mean around it. Of the settings' kernel only the length counts: all its
// weights are equal.
void Zt7LCE_GPU(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const LCEData& settings);
