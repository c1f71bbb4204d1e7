/*
 * Runs stage 3 on the picture of stage 2B and fills an output picture and an output Retinex map.
 * For black and white the colours are mixed first, in place, so the input picture is changed too.
 * Cancellation is therefore checked before that step.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

void priProcessZt7Stage3(FIPERequestZt7Stage3& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage3 ****************************************\n");
    if (job.IsCancelled()) return;
    FHiResTimer timer;
    timer.Start();
    FPixmapTemplate<FPixelClass48RGB>& image = *request.m_pStage2BImage;
    if (job.m_Settings.m_bBnW) XDoColorMixing(image, job.m_Values.m_cfMix);
    // The processor path adds only scratch memory; pictures are passed as arguments.
    Zt7Stage3ProcParams params = Stage3ParamsOf(job);
    params.m_Scratch = request.m_Scratch;
    {
        const CPUMarker marker(request, "orange");
        Zt7Stage3Main(*request.m_pOutImage, image, *request.m_pRtnxImage, *request.m_pOutImageRtnx,
                      *request.m_pStage2ImageL, job, params);
    }
    FDebugPrintf("Actual engine stage3 time: %f\n", timer.Elapsed());
}
