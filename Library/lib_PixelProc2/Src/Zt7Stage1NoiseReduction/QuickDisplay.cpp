/*
 * Makes a quick, rough version of the colour noise reduction. The input is copied to the output
 * first, and what follows works there in place: a picture that isn't composed is smoothed with the
 * help of an edge map, then ghost colours are removed.
 */
#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoMemory.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Util/Src/FException.h"

using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;

void ReduceNoiseQuickly(const Picture& picture, MEM_INFO& memory) {
    Scratch scratch(memory);
    // Carved before any pixel changes, so if the lent memory is too small the picture is still as
    // it came.
    auto edges = scratch.CarveMap<FPixelClassFlt32Mono>(picture.GetCols(), picture.GetRows(), kStage1NoMemory);
    Zt7CreateEdgeMap(edges, picture, FPixelProc2::kChromaNoise * 4.0, 5, 3);
    LocalMean(picture, edges, 0.9f);
}

void Zt7Stage1NoiseReductionQuickDis(const Picture& out, const Picture& in, const DevelopJob& job,
                                     const Zt7Stage1ProcParams& params) {
    // A cancelled job leaves `out` unwritten.
    if (job.IsCancelled()) return;
    ForRowBands(static_cast<uint32_t>(in.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) std::copy_n(in.GetRowPtr(y), in.GetCols(), out.GetRowPtr(y));
    });
    if (!job.m_Settings.m_bComposed) {
        MEM_INFO memory = params.m_Scratch;
        try {
            ReduceNoiseQuickly(out, memory);
        } catch (const FExceptionLentMemory&) {  // a first look may be noisy
            // This leaves out the removal of ghost colours too.
            return;
        }
    }
    Zt7GhostColorRemovalQuickDis(out, job, params);
}
