/*
 * Joins the results of the earlier stages into the 48-bit picture of stage 2B and works out the
 * auto-adjust values for the stages after it. The shading change is applied in place to three of
 * the input pictures before the main function reads them. The auto-adjust values and the signal
 * maximum go back in the request, and only when the job was not cancelled.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

static FPixelProc2::AutoAdjustParams AutoAdjustOf(const FIPERequestZt7Stage2B& request) {
    const DevelopJob& job = *request.m_pJob;
    const FCamdata& data = *job.m_pCambData;
    const WorkGeometry& geometry = job.m_Geometry;
    const FRect& frame = geometry.m_rcKeep;
    const FRect& developed = job.m_Settings.m_bReducedImageProc ? geometry.m_rcReducedKeep : frame;
    // The ratio of the developed size to the full one, 1 without reduced processing. A reduced
    // width of 1500 for a full one of 6000 gives 0.25; without the cast the integer division would
    // give 0.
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
    Zt7Stage2BProcParams params = Stage2BParamsOf(job, false);
    params.m_Scratch = request.m_Scratch;
    params.m_SatMapUp = request.m_SecondScratch;
    params.m_pSatMapSrc = request.m_pSatMap;
    if (const ColorShadingChange shading(job); shading) {
        // These inputs are changed for good: running the same request twice on them would apply
        // the change twice.
        shading.Apply(*request.m_pStage1Img);
        shading.Apply(*request.m_pPreprocessed);
        shading.Apply(*request.m_pPreprocessedBlue);
    }
    // The pictures are matched by position, so their order has to follow the members of
    // Stage2BImages.
    const Stage2BImages images = {*request.m_pStage2BOutImage, *request.m_pStage2ImageL, *request.m_pPreprocessed,
                                  *request.m_pStage1Img,       *request.m_pStage2Image,  *request.m_pPreprocessedBlue};
    {
        const CPUMarker marker(request, "melon");
        Zt7Stage2BMain(images, job, params);
    }
    if (job.IsCancelled()) return;
    request.m_AutoAdjust = AutoAdjustOf(request);
    // The same white level is handed on in two places, and they have to agree.
    request.m_dSignalMaximum = request.m_AutoAdjust.m_dWhiteLevel;
    FDebugPrintf("Zt7 Stage 2B time: %f\n", timer.Elapsed());
}
