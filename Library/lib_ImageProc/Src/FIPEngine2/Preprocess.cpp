/*
 * Turns the raw image into a corrected float picture with its blue plane and derives the Retinex
 * map from it. The order matters: RemoveOffset fills the picture, CorrectFrame works on it, and
 * the map is made from the corrected result. When CorrectFrame returns false the handler stops,
 * and the map is not made.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/FrameCorrection.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/ReportStatsX.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RetinexMap.h"
#include "Library/lib_Util/Src/FDebug.h"

void priProcessZt7PreprocessStage(FIPERequestZt7PreprocessStage& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7PreprocessStage ****************************************\n");
    // Throws for a camera type the profile does not serve, before an output is written.
    if (!job.m_pProfile->Serves(job.m_Settings.m_uiCameraType)) RequestNotSupported();
    FPixmapTemplate<FPixelClassFlt32RGB>& image = *request.m_pStagePreOutImage;
    RemoveOffset(job, request.m_pRawImage, image, *request.m_pStagePreOutBlue);
    ReportStatsX("Beginning of priProcessZt7PreprocessStage", image, 200);
    const SensorFrame frame = {image, *request.m_pStagePreOutBlue, *request.m_pSatMap, *request.m_pGhostMap};
    if (!CorrectFrame(request, frame, {"priProcessZt7PreProcessStage"})) return;
    if (job.m_Settings.IsLow()) CopyBlue(image, *request.m_pStagePreOutBlue);

    FPixelProc2::RetinexCapture capture;
    capture.m_iISO = static_cast<int>(GetISOFromCamfile("CaptureISO", *job.m_pCambData));
    // The active area is first converted to the work grid, the grid of the picture.
    MakeRetinexMap(*request.m_pRtnxMap, image, job.m_Geometry.OnWorkGrid(job.m_Geometry.m_rcActive), capture,
                   request.m_Scratch, job.m_pCancel);
}
