/*
 * Handles the requests for a series of exposures. The setup turns raw samples into a colour and a
 * blue picture with black removed. The compose stage corrects such a frame in place and adds it to
 * sums and weights that the request carries. Only after the last frame does it make the retinex
 * map, from the finished colour sum.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/FrameCorrection.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RetinexMap.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

void priProcessZt7ComposeSetup(FIPERequestZt7ComposeSetup& request) {
    const DevelopJob& job = *request.m_pJob;
    if (!job.m_pProfile->Serves(job.m_Settings.m_uiCameraType)) RequestNotSupported();
    RemoveOffset(job, request.m_pRawImage, *request.m_pStageComposeSetupRGB, *request.m_pStageComposeSetupBlue);
}

static void AddFrame(FIPERequestZt7ComposeStage& request) {
    const DevelopJob& job = *request.m_pJob;
    MXDCMPData data;
    data.m_pFrameColor = request.m_pSetupRGB;
    data.m_pFrameLuma = request.m_pSetupBlue;
    data.m_pCamData = job.m_pCambData;
    data.m_usFrame = request.m_usFrameNumber;
    data.m_bLastFrame = request.m_bLastFrame;
    data.m_fExposure = request.m_fExposureTime;
    // The colour picture is on the work grid, so the active area has to be converted to it.
    data.m_rcMaxArea = job.m_Geometry.OnWorkGrid(job.m_Geometry.m_rcActive);
    data.m_pColorSum = request.m_pStageComposeOutImage;
    data.m_pLumaSum = request.m_pStageComposeBlue;
    data.m_pColorWeight = request.m_pStageComposeScaleMap;
    data.m_pLumaWeight = request.m_pStageComposeScaleMapBlue;
    data.m_pSatMapResult = request.m_pSatMapOut;
    data.m_pdFrameFactors = request.m_Capture.m_adExposureRatio.data();
    data.m_pfFrameFactors = request.m_Capture.m_afExposureRatio.data();
    data.m_pdHighWeight = job.m_Frames.m_pHighWeightLUT;
    data.m_pdLowWeight = job.m_Frames.m_pLowWeightLUT;
    MXDComposeWFA(data);
}

void priProcessZt7ComposeStage(FIPERequestZt7ComposeStage& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7ComposeStage ****************************************\n");
    FrameOptions options = {"priProcessZt7ComposeStage"};
    // Any number above 0 makes CorrectFrame treat the frame as part of a series, so the first one
    // must be 1, not 0.
    options.m_usComposed = request.m_usFrameNumber;
    options.m_ChromaNoise = FPixelProc2::kComposedNoise;
    options.m_BlueNoise = FPixelProc2::kComposedBluePlaneNoise;
    const SensorFrame frame = {*request.m_pSetupRGB, *request.m_pSetupBlue, *request.m_pSatMapOut,
                               *request.m_pGhostMap};
    // A cancelled frame is only partly corrected, so it must not reach the sums.
    if (!CorrectFrame(request, frame, options)) return;

    FHiResTimer timer;
    timer.Start();
    AddFrame(request);
    FDebugPrintf("MXDComposeWFA time: %f\n", timer.Elapsed());
    if (!request.m_bLastFrame) return;
    // At low resolution CorrectFrame leaves the blue picture unrepaired, so the blue sum is
    // overwritten with the blue of the composed colours.
    if (job.m_Settings.IsLow()) CopyBlue(*request.m_pStageComposeOutImage, *request.m_pStageComposeBlue);

    FPixelProc2::RetinexCapture capture;
    capture.m_dDivisor = MeanOfFrames(request.m_Capture.m_adExposureRatio);
    MakeRetinexMap(*request.m_pRtnxMapOut, *request.m_pStageComposeOutImage,
                   job.m_Geometry.OnWorkGrid(job.m_Geometry.m_rcActive), capture, request.m_Scratch, job.m_pCancel);
}
