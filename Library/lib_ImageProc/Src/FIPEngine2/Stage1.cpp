#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageRecords.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

Zt7Stage1ProcParams Stage1RecordOf(const FIPERequest& request) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const ImageScore score =
        CalculatedImgSore(*job.m_pCambData, job.m_pParameters->usBurstIndex, settings.m_bReducedImageProc,
                          job.m_Capture.m_NoiseParams.m_fNoiseScaling);
    Zt7Stage1ProcParams params = Stage1ParamsOf(job.m_Capture, score);
    params.m_pScratch = request.m_Scratch.m_pStart;
    params.m_uiScratchSize = request.m_Scratch.m_ullFree;
    params.m_uiSensorCode = settings.m_uiCameraType;
    params.m_bReducedRes = settings.m_bReducedImageProc;
    params.m_bLoupe = settings.m_bLoupeReq;
    params.m_bZoom = settings.m_bZoom;
    params.m_rcArea = job.m_Geometry.m_rcHalfWindow;
    params.m_fSatThreshold = job.GetSaturationLevel();
    params.m_bGCRemoval = job.m_Values.m_bGCRemoval;
    params.m_pCancel = job.m_pCancel;
    SetParameterStage1(params, score, job.m_Geometry.m_uiISOReduction, job.m_Settings.m_bComposed, {},
                       job.m_Capture.m_cfDigitalISOGain);
    return params;
}

void priProcessZt7Stage1(FIPERequestZt7Stage1& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage1 ****************************************\n");
    const FPixmapTemplate<FPixelClassFlt32RGB>&out = *request.m_pStage1OutImage, &in = *request.m_pPreprocessImage;
    Zt7Stage1ProcParams params = Stage1RecordOf(request);
    params.m_fReduction = request.m_fScale / 2;
    params.m_pGhostMap = request.m_pGhostMap;
    FHiResTimer timer;
    timer.Start();
    auto reduceNoise = [&](const auto&... frames) {
        if (job.m_Settings.m_bQuickDisplay) {
            Zt7Stage1NoiseReductionQuickDis(out, in, params);
        } else if (job.m_Settings.m_bBnW) {
            Zt7Stage1NoiseReductionMono(out, in, params, frames...);
        } else {
            Zt7Stage1NoiseReduction(out, in, params, frames...);
        }
    };
    {
        const CPUMarker marker(request, "banana");
        if (job.m_Settings.m_bComposed) {
            reduceNoise(job.m_Frames);
        } else {
            reduceNoise();
        }
    }
    FDebugPrintf("Zt7Stage1NoiseReduction() time: %f\n", timer.Elapsed());
}
