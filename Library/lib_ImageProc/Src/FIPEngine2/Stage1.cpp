/*
 * Reduces the noise of the preprocessed picture and writes the result to the output of stage 1.
 * Parameters come from the job, while the request adds scale, ghost map and scratch memory.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

void priProcessZt7Stage1(FIPERequestZt7Stage1& request) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    FDebugPrintf("************************* priProcessZt7Stage1 ****************************************\n");
    Zt7Stage1ProcParams params = SetParameterStage1(job);
    // Half the scale: a scale of 2 gives a reduction of 1.
    params.m_fReduction = request.m_fScale / 2;
    params.m_pGhostMap = request.m_pGhostMap;
    params.m_Scratch = request.m_Scratch;
    // Quick display is asked first, so a black and white quick display takes the quick form and
    // not the mono one.
    const auto reduceNoise = settings.m_bQuickDisplay ? Zt7Stage1NoiseReductionQuickDis
                             : settings.m_bBnW        ? Zt7Stage1NoiseReductionMono
                                                      : Zt7Stage1NoiseReduction;
    FHiResTimer timer;
    timer.Start();
    {
        // The block ends the marker with the noise reduction, before the time is logged.
        const CPUMarker marker(request, "banana");
        reduceNoise(*request.m_pStage1OutImage, *request.m_pPreprocessImage, job, params);
    }
    FDebugPrintf("Zt7Stage1NoiseReduction() time: %f\n", timer.Elapsed());
}
