#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Highlights and colour correction.

void IPManager2::priStage2ProcessZt6() {
    if (!StartStage(50)) return;
    const FSize size = m_Geometry.m_szReduced;
    bool needsMap = m_pCurrentRequest->m_pProfile->mapLeavesAfterStage2;
    if (!m_bStagePrepared &&
        !(Restore(EImage::Stage1Out, 1, FPixmap::Flt32RGB, size) &&
          (!needsMap || Restore(EImage::PreprocessGhostMap, 4, FPixmap::Mono8, m_Geometry.m_szWork)) &&
          Carve(EImage::Stage2Out, 2, FPixmap::Flt32RGB, size))) {
        return Fail(ERROR_MEMORY, "IPManager2::priStage2ProcessZt6:Cache allocation failed on Stage2OutImage image.");
    }
    if (!LockOutputs({EImage::Stage2Out}, true, "priStage2Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage2>();
    auto* input = MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out);
    request->m_pStage2OutImage = MapOf<FPixelClassFlt32RGB>(EImage::Stage2Out);
    request->m_pDREMap = needsMap ? MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap) : nullptr;
    LendScratch(*request, 0, "Stage2Temp", m_pCurrentRequest->m_pProfile->stage2TempBytes);
    if (m_pCurrentRequest->m_pProfile->stage2CopiesInput) {
        // The stage works its input through in place: it gets a copy, at the start of its work memory.
        if (!request->m_pScratch || request->m_ullScratchSize < input->GetBytes()) {
            return Fail(ERROR_MEMORY,
                        "IPManager2::priStage2ProcessZt6:Cache allocation failed on Stage2OutImage image.");
        }
        std::memcpy(request->m_pScratch, input->GetBuffer(), input->GetBytes());
        m_pStage2Input = std::make_unique<FPixmapTemplate<FPixelClassFlt32RGB>>(
            request->m_pScratch, input->GetCols(), input->GetRows(), input->GetBytesPerLine());
        input = m_pStage2Input.get();
    }
    request->m_pStage1Processed = input;
    PostStage(std::move(request), 50, 55);
}

void IPManager2::priWaitStage2Process() {
    if (!StageEnded(55)) return;
    FinishStage({EImage::Stage2Out}, STATE_STAGE2B, "priWaitStage2Process");
    m_pStage2Input.reset();
    if (m_Images[EImage::PreprocessGhostMap].m_pObj) MoveOff(EImage::PreprocessGhostMap, 4);
}
