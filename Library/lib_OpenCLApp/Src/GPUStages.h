#pragma once

#include "Library/lib_OpenCLApp/Src/GPUStage.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

// Stages 1 to 3 on the device. Each does what the stage of that name does on the processor, on the same numbers, and
// hands its result to the next without a way through the machine's memory. All throw GPUFailure when the device fails,
// and FExceptionLentMemory when lent memory is too small.

// Colour noise. The result has the size of `image`, three floats a pixel.
GPUBuffer Zt7Stage1NoiseReductionOpenCL(OpenCLApp& app, const DevelopJob& job,
                                        const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                        const Zt7Stage1ProcParams& params);
// The same for a black-and-white picture.
GPUBuffer Zt7Stage1NoiseReductionMonoOpenCL(OpenCLApp& app, const DevelopJob& job,
                                            const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                            const Zt7Stage1ProcParams& params);

// Highlights and colours: from the result of stage 1, a picture of that size, one like it.
GPUBuffer Zt7Stage2MainOpenCL(OpenCLApp& app, const DevelopJob& job, const GPUBuffer& stage1, const FSize& size,
                              const Zt7Stage2ProcParams& params);

struct GPUStage2BResult {
    GPUBuffer color;   // three 16-bit channels a pixel
    GPUBuffer sharpL;  // 16 bits with a sign a pixel
};

// Joins the colours to the blue plane, whose size the result has. `preprocessed` is what stage 1 started from.
GPUStage2BResult Zt7Stage2BMainOpenCL(OpenCLApp& app, const DevelopJob& job, GPUBuffer stage1, GPUBuffer stage2,
                                      const FPixmapTemplate<FPixelClassFlt32RGB>& preprocessed,
                                      const FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                                      const Zt7Stage2BProcParams& params);

// Local contrast, sharpening and grain, then the cut to the output's size, place and orientation. `size` is that of
// the picture on the device.
void Zt7Stage3MainOpenCL(OpenCLApp& app, const DevelopJob& job, const FPixmapTemplate<FPixelClass48RGB>& output,
                         const FPixmapTemplate<FPixelClass16SMono>& outputRetinex, GPUStage2BResult image,
                         const FSize& size, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                         const Zt7Stage3ProcParams& params);
