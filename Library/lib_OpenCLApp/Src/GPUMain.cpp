/*
 * Takes a picture through the stages in a row, handing the buffers that one leaves on the device
 * to the next. Cancellation is looked at between stages, so a stage that has begun runs to its
 * end. The output images go to stage 3 alone and stay untouched when the run ends earlier.
 */
#include "Library/lib_OpenCLApp/Src/GPUMain.h"

#include <utility>

#include "Library/lib_OpenCLApp/Src/GPULog.h"
#include "Library/lib_Util/Src/FDebug.h"

void Zt7MainFunction(OpenCLApp& app, const DevelopJob& job, const GPUImages& images, const GPUStageParams& params) {
    const bool mono = job.m_Settings.m_bBnW;
    GPULog(mono ? "In Vesko-banana, (%d) GPU process start \n" : "In Vesko-banana (%d), GPU process start \n",
           job.m_Settings.m_bComposed);
    // Both functions share one signature, so the choice is made once and the call is the same.
    auto reduceNoise = mono ? Zt7Stage1NoiseReductionMonoOpenCL : Zt7Stage1NoiseReductionOpenCL;
    GPUBuffer stage1 = reduceNoise(app, job, images.preprocessed, params.stage1);
    GPULog("In Vesko-banana, GPU process end !!!!\n");
    if (job.IsCancelled()) return;

    GPULog("In Vesko-cherry , GPU process start !!!! \n");
    GPUBuffer stage2 = Zt7Stage2MainOpenCL(
        app, job, stage1, FSize(images.preprocessed.GetCols(), images.preprocessed.GetRows()), params.stage2);
    GPULog("In Vesko-cherry, GPU process end !!!! \n");
    if (job.IsCancelled()) return;

    GPULog("In Vesko-melon, GPU process start !!!! \n");
    // Stage 2 merely borrowed the first buffer. Here both are given away, so neither may be used
    // below this call.
    GPUStage2BResult stage2B = Zt7Stage2BMainOpenCL(app, job, std::move(stage1), std::move(stage2), images.preprocessed,
                                                    images.blue, params.stage2B);
    GPULog("In Vesko-melon, GPU process end !!!! \n");
    if (job.IsCancelled()) return;

    GPULog("In Vesko-orange, GPU process start !!!! \n");
    FDebugPrintf("Zt7Stage3MainOpenCL with GPU: start\n");
    // Takes its size from the blue plane, whereas stage 2 gets that of the preprocessed picture.
    Zt7Stage3MainOpenCL(app, job, images.output, images.outputRetinex, std::move(stage2B),
                        FSize(images.blue.GetCols(), images.blue.GetRows()), images.retinex, params.stage3);
    GPULog("In Vesko-orange, GPU process end !!!! \n");
}
