#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Noise reduction of the colours, on the whole picture, a reduced one or a window.

void IPManager2::priStage1Process() {
    if (!StartStage(30)) return;
    if (!m_bStagePrepared) {
        AllocateStage1OutMemory();
        if (MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut) && MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx)) {
            CreateQuickDisplayImage();
            m_Settings.IsWhole() ? AllocateStage1MemoryAtFullPixel() : AllocateStage1MemoryAtReducedSize();
        }
        if (!m_Images[EImage::Stage1Out].m_pObj || !m_Images[EImage::Stage1Rtnx].m_pObj) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage1Process:Cache allocation failed.");
        }
    }
    if (!LockOutputs({EImage::Stage1Out}, false, "priStage1Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage1>();
    request->m_pPreprocessImage = MapOf<FPixelClassFlt32RGB>(Stage1Input());
    request->m_pStage1OutImage = MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out);
    request->m_pRtnxImage = MapOf<FPixelClass16SMono>(EImage::Stage1Rtnx);
    request->m_pGhostMap = MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    LendScratch(*request, 0, "Stage1Temp", 250ull << 20);
    PostStage(std::move(request), 30, 50);
}

EImage IPManager2::Stage1Input() const { return m_Settings.IsWhole() ? EImage::PreprocessOut : EImage::Stage1Input; }

void IPManager2::priWaitStage1Process() {
    if (!StageEnded(50)) return;
    FinishStage({EImage::Stage1Out, EImage::Stage1Rtnx, Stage1Input()}, STATE_STAGE2, "priWaitStage1Process");
    bool keepsMap = m_pCurrentRequest->m_pProfile->mapLeavesAfterStage2;
    if (!keepsMap && m_Images[EImage::PreprocessGhostMap].m_pObj) MoveOff(EImage::PreprocessGhostMap, 4);
}
