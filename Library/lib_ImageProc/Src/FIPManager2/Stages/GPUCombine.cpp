#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Stages 1 to 3 in one request, for callers that want them on the GPU.

void IPManager2::priStageGPUCombineProcess() {
    if (!StartStage(30)) return;
    if (!m_bStagePrepared) {
        CreateQuickDisplayImage();
        if (!PlaceInputs(GetNeeded(STATE_STAGE1))) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStageGPUCombineProcess:Cache allocation failed."};
        }
        PlaceStage3Outputs();
        m_Pictures.Consume(InputOf(EImage::Stage1Input));
        m_Pictures.Consume(InputOf(EImage::Stage2BBlue));
    }
    if (!LockOutputs({EImage::Stage3Out}, false, "priStageGPUCombineProcess: waiting for someone else to process.\n")) {
        return;
    }

    auto request = std::make_unique<FIPERequestZt7GPUCombineStageParam>();
    request->m_pPreprocessImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(InputOf(EImage::Stage1Input));
    request->m_pPreprocessedBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(InputOf(EImage::Stage2BBlue));
    request->m_pSatMap = m_Pictures.MapOf<FPixelClass8Mono>(InputOf(EImage::Stage2BSatMap));
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pRtnxImage = m_Pictures.MapOf<FPixelClass16SMono>(InputOf(EImage::Stage1Rtnx));
    request->m_pOutImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    request->m_pOutImageRtnx = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    request->m_Scratch = m_Pictures.LendAllOf(kSurface2, "GPUCombineTemp");
    PostStage(std::move(request));
}

void IPManager2::priWaitStageGPUCombineProcess() {
    if (!StageEnded(85)) return;
    m_Pictures.RecordOf(EImage::Stage3Out).m_cfGrayBalanceGains = m_Job.m_Values.m_cfColorAdjust;
    FinishStage(StateAfterStage3(), "priWaitStageCombineProcessForGPU");
}
