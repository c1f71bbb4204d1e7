#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// A series of exposures becomes one picture, a frame with each request. What has grown so far waits in the memory
// bridge: a cancelled frame can come again, and other windows may work in between.
std::vector<PictureRule> GetComposedPictures(const DevelopJob& job) {
    using enum EImage;
    const FSize size = job.m_Geometry.m_szWork, blue = SizeOf(job.m_Geometry.m_rcKeep);
    return {{ComposeSetup, "-ComposeSetup-", kSurface2, FPixmap::Flt32RGB, size},
            {ComposeSetupBlue, "-ComposeSetup--Blue-", kSurface1, FPixmap::Flt32Mono, blue},
            {Composed, "-Composed-", kSurface2, FPixmap::Flt32RGB, size},
            {ComposedBlue, "-Composed--Blue-", kSurface0, FPixmap::Flt32Mono, blue},
            {ComposedSatMap, "-Composed--SatMap-", kSurface4, FPixmap::Mono8, size},
            {ComposedGhostMap, "-Composed--GhostMap-", kSurface4, FPixmap::Mono8, size},
            {ComposedRtnx, "-Composed--RetinexMap-", kSurface3, FPixmap::SMono16, size},
            {ScaleMap, "-Composed--ScaleMap-", kSurface3, FPixmap::Flt32Mono, size},
            {ScaleMapBlue, "-Composed--ScaleMapBlue-", kSurface1, FPixmap::Flt32Mono, blue}};
}

void IPManager2::priStageComposeSetup() {
    if (!StartStage(2)) return;
    if (!m_bStagePrepared) {
        // The composition lies before its next frame, so nothing has to move when that one goes.
        const bool first = m_pCurrentRequest->m_usComposeNumber == 1;
        for (EImage image : kGrowing) {
            if (!(first ? m_Pictures.Carve(image) : m_Pictures.Restore(image))) {
                throw StageFailure{ERROR_MEMORY, "IPManager2::priStageComposeSetup:Cache allocation failed."};
            }
        }
        if (!m_Pictures.Carve(EImage::ComposeSetup) || !m_Pictures.Carve(EImage::ComposeSetupBlue)) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStageComposeSetup:Cache allocation failed."};
        }
    }
    if (!LockOutputs({EImage::ComposeSetup}, false,
                     "priStageComposeOut: waiting for someone else to process on pre process output buffer.\n")) {
        return;
    }
    auto request = std::make_unique<FIPERequestZt7ComposeSetup>();
    request->m_pRawImage = m_pCurrentRequest->m_pRawImage;
    request->m_pStageComposeSetupRGB = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::ComposeSetup);
    request->m_pStageComposeSetupBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::ComposeSetupBlue);
    PostStage(std::move(request));
}

void IPManager2::priWaitStageComposeSetup() {
    if (!StageEnded(30)) return;
    FinishStage(STATE_COMPOSE, "priWaitStageComposeSetup");
    for (EImage image : {EImage::ComposeSetup, EImage::ComposeSetupBlue}) m_Pictures.UseUp(image);
    for (EImage image : kGrowing) m_Pictures.Rework(image);
}

void IPManager2::priStageCompose() {
    if (m_pCurrentRequest->m_uiType != FIPManagerRequest::Compose) return priReturnToCompose();
    if (!StartStage(2)) return;
    constexpr char kNoMemory[] = "IPManager2::priStageCompose:Cache allocation failed.";
    if (!m_bStagePrepared && !(m_Pictures.Carve(EImage::ComposedSatMap) && m_Pictures.Carve(EImage::ComposedRtnx))) {
        throw StageFailure{ERROR_MEMORY, kNoMemory};
    }
    if (m_Files.AreSource()) {
        for (EImage image : kGrowing) {
            if (!m_Pictures.Carve(image)) throw StageFailure{ERROR_MEMORY, kNoMemory};
        }
        ComposedCapture series;
        m_Files.Move(PreliminaryFiles::Read, m_Pictures, series);
        return TakeComposed(series);
    }
    if (!LockOutputs({EImage::Composed}, false,
                     "priStageComposeOut: waiting for someone else to process on pre process output buffer.\n")) {
        return;
    }

    const FIPManagerRequest& current = *m_pCurrentRequest;
    auto request = std::make_unique<FIPERequestZt7ComposeStage>();
    request->m_usFrameNumber = current.m_usComposeNumber;
    request->m_bLastFrame = current.m_usComposeNumber == current.m_usComposeTotal;
    request->m_fExposureTime = static_cast<float>(current.m_dComposeValue);
    request->m_Capture = *current.m_pComposition;
    request->m_pSetupRGB = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::ComposeSetup);
    request->m_pSetupBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::ComposeSetupBlue);
    request->m_pStageComposeOutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Composed);
    request->m_pStageComposeBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::ComposedBlue);
    request->m_pStageComposeScaleMap = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::ScaleMap);
    request->m_pStageComposeScaleMapBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::ScaleMapBlue);
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::ComposedGhostMap);
    request->m_pSatMapOut = m_Pictures.MapOf<FPixelClass8Mono>(EImage::ComposedSatMap);
    request->m_pRtnxMapOut = m_Pictures.MapOf<FPixelClass16SMono>(EImage::ComposedRtnx);
    request->m_Scratch = m_Pictures.Lend(kSurface0, "PreprocTemp", 250ull << 20);
    PostStage(std::move(request));
}

void IPManager2::priWaitStageCompose() {
    if (!StageEnded(30)) return;
    auto& done = static_cast<FIPERequestZt7ComposeStage&>(*m_pIPEngineReq);
    if (done.m_bLastFrame) {
        if (m_Files.AreTarget()) m_Files.Move(PreliminaryFiles::Write, m_Pictures, done.m_Capture);
        return TakeComposed(done.m_Capture);
    }
    *m_pCurrentRequest->m_pComposition = done.m_Capture;
    FinishStage(STATE_IDLE, "priWaitStageCompose");
    for (EImage image : kGrowing) m_Pictures.Save(image);
    m_Pictures.Remove(EImage::ComposedRtnx);
    m_Pictures.Remove(EImage::ComposedSatMap);
    m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}

// All frames are in: from now on this is the window's preprocessed picture.
void IPManager2::TakeComposed(const ComposedCapture& series) {
    FIPManagerRequest& request = *m_pCurrentRequest;
    *request.m_pComposition = series;
    request.m_pComposition->m_bComplete = request.m_bAllComposed = true;
    FinishStage(STATE_IDLE, "priWaitStageCompose");
    for (EImage image : kComposed) m_Pictures.Save(image);
    for (EImage image : {EImage::ScaleMap, EImage::ScaleMapBlue}) {
        m_Pictures.Remove(image);
        m_Pictures.Forget(image);
    }
    request.m_Status.m_uiState = FAsync::Complete;
}

// The picture was composed, and its composition is gone: files have it, or the caller composes again.
void IPManager2::priReturnToCompose() {
    if (m_pCurrentRequest->m_pParameterSet->pPreliminaryPath) return ReadComposition();
    m_pCurrentRequest->m_bComposeNeeded = true;
    m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}

// As if the caller had asked for it first. The request begins anew when it is there.
void IPManager2::ReadComposition() {
    FIPManagerRequest& request = *m_pCurrentRequest;
    const uint32_t type = std::exchange(request.m_uiType, FIPManagerRequest::Compose);
    const ComposedCapture before = *request.m_pComposition;
    try {
        TakeRequest();
        TidyUp(STATE_COMPOSE);
        priStageCompose();
    } catch (...) {
        request.m_uiType = type;
        *request.m_pComposition = before;
        throw;
    }
    request.m_uiType = type;
    if (!request.m_Status.IsComplete()) {  // cancelled
        *request.m_pComposition = before;
        return;
    }
    priCleanup();
    m_Pictures.SetObjectListOnSurface(request, true);
    request.m_bAllComposed = false;
    request.m_Status.m_uiState = FAsync::Busy;
    m_uiState = STATE_SETUP;
}
