#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoMemory.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Util/Src/FException.h"

void Zt7Stage1NoiseReductionQuickDis(const FPixmapTemplate<FPixelClassFlt32RGB>& out,
                                     const FPixmapTemplate<FPixelClassFlt32RGB>& in,
                                     const Zt7Stage1ProcParams& params) {
    if (params.m_pCancel && *params.m_pCancel) return;
    const int cols = in.GetCols(), rows = in.GetRows();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) std::copy_n(in.GetRowPtr(y), cols, out.GetRowPtr(y));
    });

    if (!params.m_bComposed) {
        try {
            MEM_INFO memory(params.m_pScratch, params.m_uiScratchSize);
            Scratch scratch(memory);
            auto edges = scratch.CarveMap<FPixelClassFlt32Mono>(cols, rows, kStage1NoMemory);
            Zt7CreateEdgeMap(edges, in, FPixelProc2::kChromaNoise * 4.0, 5, 3);
            LocalMean(out, edges, 0.9f);
        } catch (const FExceptionLentMemory&) {  // a first look may be noisy
            return;
        }
    }
    Zt7GhostColorRemovalQuickDis(out, params);
}
