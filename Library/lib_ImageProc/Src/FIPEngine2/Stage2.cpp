/*
 * Corrects the noise and colours of the stage 1 picture and writes the result to the output of
 * stage 2. If the colour shading changes, the change is made on a copy in the output, and the
 * correction then runs in place on it. Newer process versions get a further colour correction at
 * the end.
 */
#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using Map = FPixmapTemplate<FPixelClassFlt32RGB>;

static void CopyRows(const Map& from, const Map& to) {
    ForRowBands(static_cast<uint32_t>(from.GetRows()), NumSysCores(), [&](int first, int last) {
        // A band includes its last row, hence the <= here.
        for (int y = first; y <= last; ++y) std::copy_n(from.GetRowPtr(y), from.GetCols(), to.GetRowPtr(y));
    });
}

void priProcessZt7Stage2(FIPERequestZt7Stage2& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage2 ****************************************\n");
    Map& output = *request.m_pStage2OutImage;
    Zt7Stage2ProcParams params = Stage2ParamsOf(job);
    params.m_Scratch = request.m_Scratch;
    params.m_pGhostMap = request.m_pGhostMap;
    FHiResTimer timer;
    timer.Start();
    const Map* input = request.m_pStage1Processed;
    if (const ColorShadingChange shading(job); shading) {
        // The stage 1 picture must stay as it was, so the shading goes to the copy. From here on
        // input and output are the same picture, and both correction functions have to bear that.
        CopyRows(*input, output);
        shading.Apply(output);
        input = &output;
    }
    const auto correct = job.m_Settings.m_bQuickDisplay ? Zt7Stage2NoiseReductionQuickDis : Zt7Stage2NoiseReduction;
    correct(output, *input, job, params);
    if (job.IsCancelled()) return;
    if (job.m_pParameters->ullProcessVersion >= ProcessVersion(3, 0, 4, 0)) {
        MultiAxisCC(output, job.m_Settings.m_usColorModeName, *job.m_pCambData);
    }
    FDebugPrintf("Zt7 Stage 2 time: %f\n", timer.Elapsed());
}
