/*
 * Runs stages 1, 2, 2B and 3 of a develop on the GPU as one request. The handler applies the
 * colour shading change to the two preprocessed pictures in place, makes the OpenCL application
 * ready and hands the pictures to Zt7MainFunction together with the parameters of the four stages.
 * Failures of the GPU and of lent memory both end in GiveUp, which clears the context and throws a
 * StageFailure. A job that is already cancelled returns before a picture is touched.
 */
#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_OpenCLApp/Src/GPUMain.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

// The job gives the settings, the request adds scratch memory and maps. Stages 1, 2B and 3 share
// one scratch memory; stage 2 gets only the ghost map here.
static GPUStageParams ParamsOf(const FIPERequestZt7GPUCombineStageParam& request) {
    const DevelopJob& job = *request.m_pJob;
    GPUStageParams params = {SetParameterStage1(job), Stage2ParamsOf(job), Stage2BParamsOf(job, true),
                             Stage3ParamsOf(job)};
    params.stage1.m_Scratch = request.m_Scratch;
    params.stage1.m_pGhostMap = request.m_pGhostMap;
    params.stage2.m_pGhostMap = request.m_pGhostMap;
    params.stage2B.m_Scratch = request.m_Scratch;
    params.stage2B.m_pSatMapSrc = request.m_pSatMap;
    params.stage3.m_Scratch = request.m_Scratch;
    return params;
}

// The device was ready when the request was set up, but what came between may have lost it.
static void PrepareDevice(const FIPERequest& request) {
    const DevelopJob& job = *request.m_pJob;
    const auto& gpu = *static_cast<const tagGPUInformation*>(job.m_pParameters->pGpuInfo);
    const int status = openCLApp.Prepare(gpu.platform_id, gpu.device_id, request.m_sGPULogPath);
    if (status != 0) throw GPUFailure{status};
    // Raises 0 to 1 but leaves a higher value as it is.
    contex_initialized = std::max(contex_initialized, 1);
}

[[noreturn]] static void GiveUp(int status) {
    openCLApp.CleanContext();  // the next request makes it ready anew
    if (status == KernelFile::NOT_READABLE) {
        GPULog("ERROR : Found cl file\n");
        throw StageFailure{ERROR_GPU_PROGRAM, "FIPEngine2: A program of the GPU is missing."};
    }
    GPULog("ERROR : GPU Process Error\n");
    GPULog("status = %d\n", status);
    throw StageFailure{ERROR_GPU, "FIPEngine2: The GPU failed."};
}

void priProcessZt7GPUCombineStage(FIPERequestZt7GPUCombineStageParam& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7GPUCombineStage ****************************************\n");
    if (job.IsCancelled()) return;
    if (const ColorShadingChange shading(job); shading) {
        shading.Apply(*request.m_pPreprocessImage);
        shading.Apply(*request.m_pPreprocessedBlue);
    }
    try {
        PrepareDevice(request);
        Zt7MainFunction(openCLApp, job,
                        {*request.m_pPreprocessImage, *request.m_pPreprocessedBlue, *request.m_pRtnxImage,
                         *request.m_pOutImage, *request.m_pOutImageRtnx},
                        ParamsOf(request));
    } catch (const GPUFailure& failure) {
        GiveUp(failure.status);
    } catch (const FExceptionLentMemory&) {
        // No status is read from this exception, so -300 goes to GiveUp in its place.
        GiveUp(-300);
    }
}
