#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Noise reduction of the colours, on the whole picture, a reduced one or a window.

bool IPManager2::PlaceStage1Inputs() {
    if (!m_Pictures.Restore(EImage::PreprocessGhostMap)) return false;
    if (m_Job.m_Settings.m_bComposed && !m_Pictures[EImage::QuickDisIn].m_bFound)
        m_Pictures.Restore(EImage::PreprocessOut);
    if (m_Pictures[EImage::PreprocessOut].m_pObj) CreateQuickDisplayImage();
    return PlaceInput(EImage::Stage1Input) && PlaceInput(EImage::Stage1Rtnx);
}

void IPManager2::priStage1Process() {
    if (!StartStage(30)) return;
    if (!m_bStagePrepared && !(PlaceStage1Inputs() && m_Pictures.Carve(EImage::Stage1Out))) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priStage1Process:Cache allocation failed."};
    }
    if (!LockOutputs({EImage::Stage1Out}, false, "priStage1Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage1>();
    request->m_pPreprocessImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(InputOf(EImage::Stage1Input));
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pStage1OutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out);
    request->m_Scratch = m_Pictures.Lend(0, "Stage1Temp", 250ull << 20);
    PostStage(std::move(request));
}

void IPManager2::priWaitStage1Process() {
    if (!StageEnded(50)) return;
    FinishStage(STATE_STAGE2, "priWaitStage1Process");
    if (!m_pCurrentRequest->m_pProfile->mapLeavesAfterStage2) m_Pictures.MoveOff(EImage::PreprocessGhostMap);
}
