#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageRecords.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

Zt7Stage2BProcParams Stage2BRecordOf(const FIPERequest& request, bool onGPU) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const StageValues& values = job.m_Values;
    const WorkGeometry& geometry = job.m_Geometry;
    const int noiseStep = NoiseStep(values.m_dLuma);

    Zt7Stage2BProcParams params;
    params.m_pScratch = request.m_Scratch.m_pStart;
    params.m_uiScratchSize = request.m_Scratch.m_ullFree;
    params.m_pSatMapUp = request.m_SecondScratch.m_pStart;
    params.m_uiSatMapUpSize = request.m_SecondScratch.m_ullFree;
    params.m_bReducedRes = settings.m_bReducedImageProc;
    params.m_fISOGain = job.m_Capture.m_fISOGain;
    params.m_eImageSize = settings.m_eImageSize;
    params.m_pCancel = job.m_pCancel;
    params.m_usColorMode = settings.m_usColorModeName;
    params.m_fLumaIndex = static_cast<float>(noiseStep);
    auto scale = [](int reduced, int whole) { return static_cast<float>(static_cast<double>(reduced) / whole); };
    params.m_fReduction = std::min(scale(geometry.m_rcReducedKeep.GetRows(), geometry.m_szWork.GetRows()),
                                   scale(geometry.m_rcReducedKeep.GetCols(), geometry.m_szWork.GetCols())) /
                          2;
    params.m_fHighlightBlend = static_cast<float>(values.m_dHighB);
    params.m_bComposed = job.m_Settings.m_bComposed;
    params.m_uiISOReduction = geometry.m_uiISOReduction;
    params.m_fSatThreshold = job.GetSaturationLevel();
    params.m_bAdaptiveResidual = job.m_pProfile->levelAdaptiveResidual;
    params.m_bBnW = settings.m_bBnW;

    SetParameterResidualSlider(params, ResidualStep(values.m_dResidual));
    if (job.m_Settings.m_bComposed) {
        SetParameterStage2BMXDCPU(params, noiseStep);
    } else if (onGPU) {
        SetParameterStage2BGPU(params, noiseStep);
    } else {
        SetParameterStage2BCPU(params, noiseStep);
    }
    return params;
}

static FPixelProc2::AutoAdjustParams AutoAdjustOf(const FIPERequestZt7Stage2B& request) {
    const DevelopJob& job = *request.m_pJob;
    const FCamdata& data = *job.m_pCambData;
    const WorkGeometry& geometry = job.m_Geometry;
    const FRect& frame = geometry.m_rcKeep;
    const FRect& developed = job.m_Settings.m_bReducedImageProc ? geometry.m_rcReducedKeep : frame;
    const double widthRatio = static_cast<double>(developed.GetCols()) / frame.GetCols();
    const double heightRatio = static_cast<double>(developed.GetRows()) / frame.GetRows();
    return SetUpAutoAdjustParamsZt6(data, GetFloatFromCamfile("CaptureShutter", data), widthRatio, heightRatio,
                                    job.m_Settings.m_uiCameraType, *job.m_pProfile);
}

void priProcessZt7Stage2B(FIPERequestZt7Stage2B& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage2B ****************************************\n");
    FHiResTimer timer;
    timer.Start();
    Zt7Stage2BProcParams params = Stage2BRecordOf(request, false);
    params.m_pSatMapSrc = request.m_pSatMap;
    if (const ColorShadingChange shading(job); shading) {
        shading.Apply(*request.m_pStage1Img);
        shading.Apply(*request.m_pPreprocessed);
        shading.Apply(*request.m_pPreprocessedBlue);
    }
    const Stage2BImages images = {*request.m_pStage2BOutImage, *request.m_pStage2ImageL, *request.m_pPreprocessed,
                                  *request.m_pStage1Img,       *request.m_pStage2Image,  *request.m_pPreprocessedBlue};
    {
        const CPUMarker marker(request, "melon");
        if (job.m_Settings.m_bComposed) {
            Zt7Stage2BMain(images, params, job.m_Frames);
        } else {
            Zt7Stage2BMain(images, params);
        }
    }
    if (job.IsCancelled()) return;
    request.m_AutoAdjust = AutoAdjustOf(request);
    request.m_dSignalMaximum = request.m_AutoAdjust.m_dWhiteLevel;
    FDebugPrintf("Zt7 Stage 2B time: %f\n", timer.Elapsed());
}
