#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/QuickDisplayFrame.h"

// A small picture at once, from what the last develop left behind, with the settings of now.
std::vector<PictureRule> GetQuickDisplayPictures(const DevelopJob& job) {
    return {{EImage::QuickDisOut, "-Stage1--StageQuickDisOutImage-", kSurface3, FPixmap::RGB24,
             job.m_Geometry.m_szDelivered, PreprocessRule(job).settings}};
}

void IPManager2::priStageQuickDis_setup() {
    TakeRequest();
    SetQuickDisplayFrame(*m_pCurrentRequest, m_Job.m_Settings, m_Job.m_Geometry);
    // New settings throughout may mean another file.
    if (m_pCurrentRequest->m_uiFirstStageClass == RESTART_ALL || !m_Pictures[EImage::QuickDisIn].m_bFound) {
        throw StageFailure{ERROR_NO_QUICK_DISPLAY, "IPManager2::priStageQuickDis_setup: Nothing was developed yet."};
    }
    m_Pictures.CleanTables();
    if (StartStage(0)) m_uiState = STATE_TONE_LUT;
}

void IPManager2::priStageQuickDisPreprocessZt7() {
    if (!StartStage(90)) return;
    m_Pictures[EImage::QuickDisOut].m_szImage = m_Job.m_Geometry.m_szDelivered;
    if (!m_Pictures.Restore(EImage::QuickDisIn) || !m_Pictures.Restore(EImage::QuickDisMap) ||
        !m_Pictures.Carve(EImage::QuickDisOut)) {
        throw StageFailure{ERROR_NO_QUICK_DISPLAY, "IPManager2::priStageQuickDisPreprocessZt7:No small picture."};
    }

    auto request = std::make_unique<FIPERequestZt7StageQuickDis>();
    request->m_pInImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::QuickDisIn);
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::QuickDisMap);
    request->m_pOutImage = m_Pictures.RecordOf(EImage::QuickDisOut).m_pPixmap;
    LendTables(*request);
    request->m_Scratch = m_Pictures.LendAllOf(kSurface0, "QuickDisTemp");
    PostStage(std::move(request));
}

void IPManager2::priWaitStageQuickDisPreprocessZt7() {
    if (StageEnded(98)) FinishStage(STATE_PACKAGE_QUICK_DISPLAY, "priWaitStageQuickDisPreprocessZt7");
}
