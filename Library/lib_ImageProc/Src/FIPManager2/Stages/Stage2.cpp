#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Highlights and colour correction.

void IPManager2::priStage2ProcessZt6() {
    if (!StartStage(50)) return;
    const SensorProfile& profile = *m_pCurrentRequest->m_pProfile;
    if (!m_bStagePrepared && !(m_Pictures.Restore(EImage::Stage1Out) &&
                               (!profile.mapLeavesAfterStage2 || m_Pictures.Restore(EImage::PreprocessGhostMap)) &&
                               m_Pictures.Carve(EImage::Stage2Out))) {
        throw StageFailure{ERROR_MEMORY,
                           "IPManager2::priStage2ProcessZt6:Cache allocation failed on Stage2OutImage image."};
    }
    if (!LockOutputs({EImage::Stage2Out}, true, "priStage2Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage2>();
    request->m_pStage1Processed = FirstPartOf<FPixelClassFlt32RGB>(EImage::Stage1Out, m_Job.m_Geometry.m_szReduced);
    request->m_pGhostMap = m_Job.m_Settings.IsWhole()
                               ? FirstPartOf<FPixelClass8Mono>(EImage::PreprocessGhostMap, m_Job.m_Geometry.m_szReduced)
                               : m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pStage2OutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Stage2Out);
    request->m_Scratch = m_Pictures.Lend(0, "Stage2Temp", profile.stage2TempBytes);
    PostStage(std::move(request));
}

void IPManager2::priWaitStage2Process() {
    if (!StageEnded(55)) return;
    FinishStage(STATE_STAGE2B, "priWaitStage2Process");
    m_Pictures.MoveOff(EImage::PreprocessGhostMap);
}
