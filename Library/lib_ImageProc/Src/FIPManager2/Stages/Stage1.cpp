#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Noise reduction of the colours, on the whole picture, a reduced one or a window.
StageRule Stage1Rule(const DevelopJob& job) {
    using enum EImage;
    const FSize size = job.m_Settings.IsWhole() ? job.m_Geometry.m_szPreprocessed : job.m_Geometry.m_szReduced;
    FString settings(",bBnW%d,fChroma%g,bGCRemoval%d", job.m_Settings.m_bBnW, job.m_Values.m_dChroma,
                     RemovesGhosts(job));
    // Noise is judged in the colours of sunlight, whatever was chosen; ghosts are judged in those that will be seen.
    if (RemovesGhosts(job)) settings += WhiteBalanceText(job);
    return {
        .state = STATE_STAGE1,
        .reads = {PreprocessGhostMap, Stage1Input, Stage1Rtnx},
        .makes = {{Stage1Out, "-Stage1-", kSurface1, FPixmap::Flt32RGB, size}},
        .settings = settings,
    };
}

bool RemovesGhosts(const DevelopJob& job) { return job.m_Settings.m_uiCameraType == 22 && job.m_Values.m_bGCRemoval; }

void IPManager2::priStage1Process() {
    if (!StartStage(30)) return;
    if (!m_bStagePrepared) {
        CreateQuickDisplayImage();
        if (!PlaceInputs(Stage1Rule(m_Job).reads) || !m_Pictures.Carve(EImage::Stage1Out)) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStage1Process:Cache allocation failed."};
        }
    }
    if (!LockOutputs({EImage::Stage1Out}, false, "priStage1Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage1>();
    request->m_pPreprocessImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(InputOf(EImage::Stage1Input));
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pStage1OutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out);
    request->m_Scratch = m_Pictures.Lend(kSurface0, "Stage1Temp", 250ull << 20);
    PostStage(std::move(request));
}

void IPManager2::priWaitStage1Process() {
    if (StageEnded(50)) FinishStage(STATE_STAGE2, "priWaitStageStage1Zt7");
}
