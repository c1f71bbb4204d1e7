#pragma once

#include "Library/lib_OpenCLApp/Src/GPUStages.h"

// What a develop on the device reads and writes in the machine's memory. All are borrowed.
struct GPUImages {
    const FPixmapTemplate<FPixelClassFlt32RGB>& preprocessed;
    const FPixmapTemplate<FPixelClassFlt32Mono>& blue;
    const FPixmapTemplate<FPixelClass16SMono>& retinex;
    const FPixmapTemplate<FPixelClass48RGB>& output;  // of stage 3
    const FPixmapTemplate<FPixelClass16SMono>& outputRetinex;
};

struct GPUStageParams {
    Zt7Stage1ProcParams stage1;
    Zt7Stage2ProcParams stage2;
    Zt7Stage2BProcParams stage2B;
    Zt7Stage3ProcParams stage3;
};

// Runs stages 1 to 3 one after the other, which the GPU log tells of. A cancelled request ends behind the stage that is
// at work. Throws GPUFailure.
void Zt7MainFunction(OpenCLApp& app, const DevelopJob& job, const GPUImages& images, const GPUStageParams& params);
