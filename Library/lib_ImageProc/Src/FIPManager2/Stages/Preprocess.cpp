#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Raw samples become a colour picture, the blue plane at full resolution, and three maps.
StageRule PreprocessRule(const DevelopJob& job) {
    using enum EImage;
    const WorkGeometry& geometry = job.m_Geometry;
    const FSize size = geometry.m_szPreprocessed;
    const FSize blue(geometry.m_iWorkScale * size.GetCols(), geometry.m_iWorkScale * size.GetRows());
    const FSize small = job.m_pProfile->QuickDisplay(job.m_Settings.m_bOtherFrame).size;
    const FString map("-Pre-Processed--PreProcess%s-", job.m_pProfile->mapName);

    FString settings;
    // A series is composed once, for whatever settings come later.
    if (!job.m_Settings.m_bComposed) {
        if (!job.m_pProfile->alwaysCorrectsBlooming) settings += FString(",bHPByPass%d", job.m_Values.m_bHPByPass);
        settings += FString(",bMonochromeWB%d", job.m_Settings.m_usWBName == "Monochrome");
    }
    settings += FString(",bOtherFrame%d,uiReduction%d", job.m_Settings.m_bOtherFrame,
                        static_cast<int>(geometry.m_uiISOReduction));
    return {
        .state = STATE_PREPROCESS,
        .makes = {{PreprocessOut, "-Pre-Processed-", kSurface1, FPixmap::Flt32RGB, size},
                  {PreprocessBlue, "-Pre-Processed--Blue-", kSurface0, FPixmap::Flt32Mono, blue},
                  {PreprocessSatMap, "-Pre-Processed--PreProcessSatMap-", kSurface4, FPixmap::Mono8, size},
                  {PreprocessGhostMap, map, kSurface4, FPixmap::Mono8, size},
                  {PreprocessRtnx, "-Pre-Processed--PreProcessRetinexMap-", kSurface3, FPixmap::SMono16, size},
                  // Small copies, for quick displays.
                  {QuickDisIn, "-Stage1--StageQuickDisInImage-", kSurface5, FPixmap::Flt32RGB, small},
                  {QuickDisMap, "-Stage1--StageQuickDisMap-", kSurface5, FPixmap::Mono8, size}},
        .settings = settings,
    };
}

void IPManager2::priStagePreprocessZt7() {
    if (!StartStage(2)) return;
    if (!m_bStagePrepared) {
        SetWholeFrames();
        for (EImage image : kPreprocessed) {
            if (!m_Pictures.Carve(image)) {
                throw StageFailure{ERROR_MEMORY, "IPManager2::priStagePreprocessZt7:Cache allocation failed."};
            }
        }
    }
    if (!LockOutputs({EImage::PreprocessOut, EImage::PreprocessBlue}, false,
                     "priStagePreprocessZt7: waiting for someone else to process on pre process output buffer.\n")) {
        return;
    }
    if (m_Files.AreSource()) {
        m_Files.Move(PreliminaryFiles::Read, m_Pictures);
        return TakePreprocessed();
    }

    auto request = std::make_unique<FIPERequestZt7PreprocessStage>();
    request->m_pRawImage = m_pCurrentRequest->m_pRawImage;
    request->m_pStagePreOutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    request->m_pStagePreOutBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    request->m_pSatMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessSatMap);
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pRtnxMap = m_Pictures.MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx);
    request->m_Scratch = m_Pictures.Lend(kSurface0, "PreprocTemp", 250ull << 20);
    PostStage(std::move(request));
}

bool IPManager2::HasToBin() const {
    return m_Job.m_Geometry.m_uiISOReduction > 1 && !m_Pictures[EImage::PreprocessOut].m_bFound;
}

void IPManager2::SetWholeFrames() {
    for (EImage image : kPreprocessed) {
        m_Pictures[image].m_szImage =
            image == EImage::PreprocessBlue ? SizeOf(m_Job.m_Geometry.m_rcKeep) : m_Job.m_Geometry.m_szWork;
    }
}

void IPManager2::KeepPreprocessed() {
    for (EImage image : kPreprocessed) m_Pictures.KeepCopy(image);
}

void IPManager2::priWaitStagePreprocessZt7() {
    if (!StageEnded(30)) return;
    if (m_Files.AreTarget()) m_Files.Move(PreliminaryFiles::Write, m_Pictures);
    TakePreprocessed();
}

void IPManager2::TakePreprocessed() {
    const uint32_t next = MeasuresFirst() || HasToBin() ? STATE_AUTO_PARAMETERS
                          : m_bGPUProcessing            ? STATE_GPU_COMBINE
                                                        : STATE_STAGE1;
    FinishStage(next, "priWaitStagePreprocessZt7");
    const bool ends = m_Job.m_Settings.m_uiKind == MODE_PRELIMINARY_FILES;
    if (HasToBin()) {
        // Only then are they what their labels say.
        for (EImage image : kPreprocessed) m_Pictures.Rework(image);
    } else if (ends || !MeasuresFirst()) {  // else there is time for it beside the measurement
        KeepPreprocessed();
    }
    if (ends) m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}
