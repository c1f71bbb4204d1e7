/*
 * Runs stage requests one at a time on a worker thread. Request fills the single slot m_pRequest,
 * the worker wakes and runs the matching handler without holding the lock, and HandleRequest then
 * empties the slot and publishes the final state under the lock. One condition variable wakes the
 * worker as well as callers in Idle. Whatever a handler throws ends as an error in the request's
 * status and does not leave the thread.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/FIPEngine2.h"

#include <chrono>
#include <new>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

FIIPEngine2::Factory FIIPEngine2::sm_pFactory = nullptr;

FIIPEngine2* FIIPEngine2::Create() { return sm_pFactory ? sm_pFactory() : new FIPEngine2; }

void FIIPEngine2::Destroy(FIIPEngine2*& engine) {
    delete engine;
    engine = nullptr;
}

// The worker may start at once, so m_pThread has to stay the last member: the lock, the condition,
// the slot and the quit flag are then already constructed.
FIPEngine2::FIPEngine2()
    : m_pThread(FIThread::Create(
          [](void* engine) {
              static_cast<FIPEngine2*>(engine)->RunWorker();
              return 0;
          },
          this, FIThread::Normal)) {}

FIPEngine2::~FIPEngine2() {
    {
        // Set under the lock, so the worker cannot miss it between testing its condition and
        // falling asleep.
        std::lock_guard lock(m_Lock);
        m_bQuit = true;
    }
    m_Changed.notify_all();
    FIThread::Destroy(m_pThread);
}

void FIPEngine2::Request(FIPERequest* request) {
    if (request->Type() >= FIPERequest::TypeCount) {
        request->m_Status.Fail(ERROR_REQUEST_TYPE, "FIPEngine2: Unsupported request.");
        return;
    }
    {
        std::lock_guard lock(m_Lock);
        // There is no queue: a second request fails at once and the one in flight goes on
        // undisturbed.
        if (m_pRequest) {
            request->m_Status.Fail(ERROR_BUSY, "FIPEngine2");
            return;
        }
        request->m_Status.m_dProgress = 0;
        request->m_Status.m_uiErrorCode = ERROR_NONE;
        // Set before the lock is released, so Busy cannot overwrite a final state from the worker.
        request->m_Status.m_uiState = FAsync::Busy;
        m_pRequest = request;
    }
    m_Changed.notify_all();
}

void FIPEngine2::Idle() {
    std::unique_lock lock(m_Lock);
    m_Changed.wait_for(lock, std::chrono::milliseconds(100), [&] { return !m_pRequest; });
}

void FIPEngine2::RunWorker() {
    std::unique_lock lock(m_Lock);
    for (;;) {
        m_Changed.wait(lock, [&] { return m_pRequest || m_bQuit; });
        // Quit counts only when the slot is empty, so a request posted before destruction is still
        // carried out.
        if (!m_pRequest) return;

        // HandleRequest takes this lock itself and would deadlock if it were still held. The slot
        // can be read without it below, because Request does not replace a filled slot and only
        // this thread empties it.
        lock.unlock();
        FHiResTimer timer;
        timer.Start();
        HandleRequest(*m_pRequest);
        FDebugPrintf("FIPEngine2: Thread request completed in %gms\n", timer.Elapsed() * 1000);
        lock.lock();
    }
}

void FIPEngine2::HandleRequest(FIPERequest& request) {
    FAsync& status = request.m_Status;
    // Only a normal return from Process replaces this, so the catch blocks need to set just the
    // error.
    FAsync::State state = FAsync::Failed;
    try {
        state = Process(request);
    } catch (const StageFailure& failure) {
        FDebugPrintf("%s\n", static_cast<const char*>(failure.message));
        status.SetError(failure.errorCode, "%s", failure.message);
    } catch (const FExceptionLentMemory& exception) {
        status.SetError(ERROR_MEMORY, "FIPEngine2: %s", exception.Why());
    } catch (const FException& exception) {
        status.SetError(ERROR_EXCEPTION, "FIPEngine2: %s (%s)", exception.What(), exception.Why());
        FDebugPrintf("FIPEngine2::priHandleRequest caught unhandled FException(%s, %s)\n", exception.What(),
                     exception.Why());
    } catch (const std::bad_alloc&) {
        status.SetError(ERROR_MEMORY, "FIPEngine2");
        FDebugPrintf("FIPEngine2::priHandleRequest caught unhandled bad_alloc exception\n");
    } catch (...) {
        status.SetError(ERROR_EXCEPTION, "FIPEngine2: unknown exception");
        FDebugPrintf("FIPEngine2::priHandleRequest caught unhandled unknown exception\n");
    }

    // The owner may delete the request as soon as its state is final, and post the next one.
    std::lock_guard lock(m_Lock);
    // Both changes happen under one lock. An owner who sees the final state and posts again at
    // once waits for the lock and then finds the slot empty.
    m_pRequest = nullptr;
    status.m_uiState = state;
    m_Changed.notify_all();
}

template <class Request>
static FAsync::State Run(void (*handler)(Request&), FIPERequest& request) {
    // The cast is unchecked, so each case in Process must pair a type with the handler of its real
    // class.
    handler(static_cast<Request&>(request));
    // Handlers simply return early when cancelled. A cancellation that arrives after the last step
    // is reported as Cancelled too.
    return request.m_Status.m_bCancel ? FAsync::Cancelled : FAsync::Complete;
}

FAsync::State FIPEngine2::Process(FIPERequest& request) {
    switch (request.Type()) {
        case FIPERequest::ComposeSetup:
            return Run(priProcessZt7ComposeSetup, request);
        case FIPERequest::ComposeStage:
            return Run(priProcessZt7ComposeStage, request);
        case FIPERequest::PreprocessStage:
            return Run(priProcessZt7PreprocessStage, request);
        case FIPERequest::Stage1:
            return Run(priProcessZt7Stage1, request);
        case FIPERequest::Stage2:
            return Run(priProcessZt7Stage2, request);
        case FIPERequest::Stage2B:
            return Run(priProcessZt7Stage2B, request);
        case FIPERequest::Stage3:
            return Run(priProcessZt7Stage3, request);
        case FIPERequest::Stage4:
            return Run(priProcessZt7Stage4, request);
        case FIPERequest::GenerateToneLUT:
            return Run(priProcessGenerateToneLUT, request);
        case FIPERequest::StageQuickDis:
            return Run(priProcessZt7StageQuickDis, request);
        case FIPERequest::StageAutoParam:
            return Run(priProcessZt7AutoMode, request);
        case FIPERequest::GPUCombineStageParam:
            return Run(priProcessZt7GPUCombineStage, request);
    }
    RequestNotSupported();
}
