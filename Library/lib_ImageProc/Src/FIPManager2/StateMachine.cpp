/*
 * Accepts one request at a time and drives it through numbered states until it is complete,
 * divided, cancelled or failed. Request starts the run, and later calls of Idle carry it on. Each
 * pass gives the engine time and then calls the handler of the current state, which names the next
 * state by changing m_uiState. Handlers report failure by throwing, and priProcessIdle turns
 * exceptions into the request's error status. Whatever the outcome, EndRequest releases what the
 * request held and returns the manager to idle.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

#include <new>

#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

FMutex gPermanentMemoryMutex;

// The caller owns the result and gives it back through Destroy.
FIPManager* FIPManager::Create() { return new IPManager2; }

// The caller's pointer is passed by reference so that it can be cleared. A null manager stays
// null, since deleting a null pointer does nothing.
void FIPManager::Destroy(FIPManager*& manager) {
    delete dynamic_cast<IPManager2*>(manager);
    manager = nullptr;
}

IPManager2::IPManager2() : m_pIPEngine(FIIPEngine2::Create()) {}

IPManager2::~IPManager2() {
    // Cleanup has to come before the engine goes, because ending a running stage request calls the
    // engine's Idle.
    priCleanup();
    FIIPEngine2::Destroy(m_pIPEngine);
}

// Without a request the engine still gets its time; with one, priProcessIdle calls the engine
// itself.
void IPManager2::Idle() {
    if (m_pCurrentRequest) {
        priProcessIdle();
    } else {
        m_pIPEngine->Idle();
    }
}

void IPManager2::Request(FIPManagerRequest* request) {
    if (request) priHandleRequest(request);
}

void IPManager2::priHandleRequest(FIPManagerRequest* request) {
    // The refusal is written to the new request alone; the one in progress is not disturbed.
    if (m_pCurrentRequest) return request->m_Status.Fail(ERROR_BUSY, "IPManager2 is busy.");
    request->m_Status.m_uiErrorCode = ERROR_NONE;
    if (request->m_uiType == FIPManagerRequest::Nothing) {
        request->m_Status.m_uiState = FAsync::Complete;
    } else if (request->m_uiType <= FIPManagerRequest::Compose) {
        priHandleProcessRequest(request);
    } else {
        request->m_Status.Fail(ERROR_REQUEST_TYPE, "");
    }
}

void IPManager2::priHandleProcessRequest(FIPManagerRequest* request) {
    m_pCurrentRequest = request;
    // Progress starts again with strip 0 only. For a later strip the old value stays and is the
    // lower limit of the first report in CallProgress.
    if (request->m_uiStripIndex == 0) m_fLastProgress = 0;
    request->m_Status.m_uiState = FAsync::Busy;
    m_RequestTimer.Clear();
    m_RequestTimer.Start();
    m_uiState = request->m_uiKind == MODE_QUICK_DISPLAY ? STATE_QUICK_DISPLAY_SETUP : STATE_SETUP;
    // The first states run within this call, so the request may already have ended when Request
    // returns.
    priProcessIdle();
}

// Runs handlers for as long as they change the state. A handler that leaves m_uiState alone is
// waiting for the engine or for a lock; the loop then ends, and the next Idle call tries the same
// state again. The loop also ends once EndRequest has cleared the current request.
void IPManager2::priProcessIdle() {
    uint32_t lastState = STATE_IDLE;
    while (m_pCurrentRequest && m_uiState != lastState) {
        FAsync& status = m_pCurrentRequest->m_Status;
        try {
            m_pIPEngine->Idle();
            // Noted before the handler runs, since the handler itself changes m_uiState.
            lastState = m_uiState;
            RunState();
            F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_Pictures.IsInPlace());
            if (!status.IsBusy()) {
                // The status is a reference into the caller's request, which EndRequest lets go of
                // but does not delete.
                EndRequest();
                m_RequestTimer.Stop();
                FDebugPrintf("IPManager request completed in %gs\n\n", m_RequestTimer.Total());
            }
            // Skips the EndRequest below the handlers, which is there for the failures. Without
            // this a finished request would be ended twice, the second time through a null
            // pointer.
            continue;
        } catch (const StageFailure& failure) {
            FDebugPrintf("%s\n", static_cast<const char*>(failure.message));
            status.Fail(failure.errorCode, "%s", failure.message);
        } catch (const FExceptionFileIO& exception) {
            status.Fail(ERROR_FILE_IO, "IPManager2::priProcessIdle: caught FExceptionFileIO(%s, %s)!", exception.What(),
                        exception.Why());
        } catch (const FException& exception) {
            FDebugPrintf("IPManager2::priProcessIdle caught unhandled FException(%s, %s)\n", exception.What(),
                         exception.Why());
            status.Fail(ERROR_EXCEPTION, "IPManager2::priProcessIdle: caught FException(%s, %s)!", exception.What(),
                        exception.Why());
        } catch (const std::bad_alloc&) {
            FDebugPrintf("IPManager2::priProcessIdle caught bad_alloc exception\n");
            status.Fail(ERROR_MEMORY, "IPManager2::priProcessIdle: memory is short!");
        } catch (...) {
            FDebugPrintf("IPManager2::priProcessIdle caught unhandled unknown exception\n");
            status.Fail(ERROR_EXCEPTION, "IPManager2::priProcessIdle: caught exception!");
        }
        EndRequest();
    }
}

void IPManager2::RunState() {
    using Handler = void (IPManager2::*)();
    struct State {
        uint32_t number;
        Handler handler;
    };
    // A state that waits for the engine has the number of its stage plus one. The constants
    // therefore need a free number after each stage that has a waiting handler.
    static constexpr State kStates[] = {
        {STATE_SETUP, &IPManager2::priSetup},
        {STATE_COMPOSE_SETUP, &IPManager2::priStageComposeSetup},
        {STATE_COMPOSE_SETUP + 1, &IPManager2::priWaitStageComposeSetup},
        {STATE_COMPOSE, &IPManager2::priStageCompose},
        {STATE_COMPOSE + 1, &IPManager2::priWaitStageCompose},
        {STATE_PREPROCESS, &IPManager2::priStagePreprocessZt7},
        {STATE_PREPROCESS + 1, &IPManager2::priWaitStagePreprocessZt7},
        {STATE_STAGE1, &IPManager2::priStage1Process},
        {STATE_STAGE1 + 1, &IPManager2::priWaitStage1Process},
        {STATE_STAGE2, &IPManager2::priStage2ProcessZt6},
        {STATE_STAGE2 + 1, &IPManager2::priWaitStage2Process},
        {STATE_STAGE2B, &IPManager2::priStage2BProcessZt6},
        {STATE_STAGE2B + 1, &IPManager2::priWaitStage2BProcess},
        {STATE_STAGE3, &IPManager2::priStage3ProcessZt7},
        {STATE_STAGE3 + 1, &IPManager2::priWaitStage3Process},
        {STATE_TONE_LUT, &IPManager2::priMakeToneLUT},
        {STATE_TONE_LUT + 1, &IPManager2::priWaitMakeToneLUT},
        {STATE_RETINEX_LUT, &IPManager2::priMakeRetinexLUT},
        {STATE_GAMMA_LUT, &IPManager2::priMakeGammaLUT},
        {STATE_STAGE4, &IPManager2::priStage4ProcessZt6},
        {STATE_STAGE4 + 1, &IPManager2::priWaitStage4Process},
        {STATE_PACKAGE, &IPManager2::priPackageFinal},
        {STATE_PACKAGE_QUICK_DISPLAY, &IPManager2::priPackageFinal2},
        {STATE_AUTO_ADJUST, &IPManager2::priCompleteAutoAdjust},
        {STATE_GRAY_BALANCE, &IPManager2::priCompleteGrayBalance},
        {STATE_DEFRINGE, &IPManager2::priCompleteDefringeHue},
        {STATE_QUICK_DISPLAY_SETUP, &IPManager2::priStageQuickDis_setup},
        {STATE_QUICK_DISPLAY, &IPManager2::priStageQuickDisPreprocessZt7},
        {STATE_QUICK_DISPLAY + 1, &IPManager2::priWaitStageQuickDisPreprocessZt7},
        {STATE_AUTO_PARAMETERS, &IPManager2::priStageAutoProcessZt7},
        {STATE_AUTO_PARAMETERS + 1, &IPManager2::priWaitStageAutoProcessZt7},
        {STATE_GPU_COMBINE, &IPManager2::priStageGPUCombineProcess},
        {STATE_GPU_COMBINE + 1, &IPManager2::priWaitStageGPUCombineProcess},
    };
    for (const State& state : kStates) {
        // The search must stop here. The handler may have set a new state, and going on would
        // compare the remaining entries with that one and could run a second handler in the same
        // pass.
        if (state.number == m_uiState) return (this->*state.handler)();
    }
    if (m_uiState == STATE_IDLE) {
        throw StageFailure{ERROR_EXCEPTION,
                           "IPManager2: Someone left the a request open and the state machine in the Idle state."};
    }
    throw StageFailure{ERROR_EXCEPTION, "IPManager2: IPManager2 in an invalid state."};
}

// Cancels the engine request and keeps the engine running until it is no longer busy. Only then is
// the request destroyed, since until then the engine may still be using it and the images it
// points to.
void IPManager2::EndStageRequest() {
    if (!m_pIPEngineReq) return;
    m_pIPEngineReq->m_Status.m_bCancel = true;
    while (m_pIPEngineReq->m_Status.IsBusy()) m_pIPEngine->Idle();
    m_pIPEngineReq.reset();
}

void IPManager2::EndRequest() {
    const FAsync& status = m_pCurrentRequest->m_Status;
    // A request counts as failed if it is neither complete nor divided nor cancelled.
    const bool failed = !status.IsComplete() && !status.IsDivided() && !status.IsCancelled();
    // The strip that follows a divided request uses the same parts, so they are kept.
    if (!status.IsDivided()) m_Job.m_Geometry.ClearParts();
    // Engine work has to be over and the pictures released before the object lists are given back
    // to the caller's surfaces.
    priCleanup();
    // Before the surfaces are cleaned nothing on them has changed. What is refused or not served leaves them in order;
    // after any other failure they may hold what is half made.
    const bool refused = status.ErrorCode() == ERROR_REQUEST_TYPE || status.ErrorCode() == ERROR_NO_IMAGE;
    if (m_Pictures.IsClean()) m_Pictures.SetObjectListOnSurface(*m_pCurrentRequest, !failed || refused);
    // Cleared after the object lists are set, as that call still needs the request. From here on
    // priHandleRequest accepts a new one.
    m_pCurrentRequest = nullptr;
    m_uiState = STATE_IDLE;
}

void IPManager2::priCleanup() {
    // This must be the first step, because a running engine request may still use the views and
    // locks that are dropped below. The destructor comes here too, so nothing in this method may
    // depend on a current request.
    EndStageRequest();
    m_aInputs.clear();
    m_aViews.clear();
    m_aLocks.clear();
    m_pCambData.reset();
    m_bCaptureGathered = false;
    m_Pictures.Release();
    m_bStagePrepared = false;
}
