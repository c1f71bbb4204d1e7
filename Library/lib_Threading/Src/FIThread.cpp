/*
 * Runs a function on a POSIX thread behind the FIThread interface. Create makes the object and
 * starts the thread, Run calls the function and records its result in atomics that the owner can
 * poll, and Destroy joins the thread before the memory goes.
 */
#include "Library/lib_Threading/Src/FIThread.h"

#include <pthread.h>

#include <atomic>
#include <cfenv>
#include <chrono>
#include <memory>
#include <thread>

#include "Library/lib_Util/Src/FDebug.h"

namespace {

class FPosixThread : public FIThread {
public:
    FPosixThread(int (*function)(void*), void* argument) : m_pFunction(function), m_pArgument(argument) {}
    ~FPosixThread() override {
        // The running thread uses this object, so it must end first; Destroy therefore waits for
        // the function to return. After a failed start there is nothing to join.
        if (m_bStarted) pthread_join(m_Thread, nullptr);
    }

    int Start() {
        int error = pthread_create(&m_Thread, nullptr, Run, this);
        m_bStarted = error == 0;
        return error;
    }
    bool HasExited() const override { return m_bExited; }
    int GetExitValue() const override { return m_iExitValue; }
    void SetPriority(Priority priority) override { m_Priority = priority; }
    Priority GetPriority() const override { return m_Priority; }

private:
    static void* Run(void* self) {
        fesetenv(FE_DFL_ENV);  // a thread begins in the floating-point mode of the host's that starts it
        auto* thread = static_cast<FPosixThread*>(self);
        try {
            thread->m_iExitValue = thread->m_pFunction(thread->m_pArgument);
        } catch (...) {
            // An exception that left the thread's function uncaught would end the whole program.
            thread->m_iExitValue = kEndedByException;
        }
        thread->m_bExited = true;  // after the exit value, which readers of the flag look at
        return nullptr;
    }

    std::atomic<int> m_iExitValue = kRunning;
    std::atomic<bool> m_bExited = false;
    bool m_bStarted = false;
    pthread_t m_Thread = {};
    Priority m_Priority = Normal;
    int (*m_pFunction)(void*);
    void* m_pArgument;
};

}  // namespace

FIThread* FIThread::Create(int (*function)(void*), void* argument, Priority priority) {
    auto thread = std::make_unique<FPosixThread>(function, argument);
    if (int error = thread->Start()) {
        FDebugPrintf("FPosixThread: pthread_create returned %d\n", error);
        // The unique_ptr frees the object on this throw; a handler must catch a const char*.
        throw "FPosixThread: pthread_create failed!";
    }
    thread->SetPriority(priority);
    // From here the caller owns the object and gives it back through Destroy.
    return thread.release();
}

void FIThread::Destroy(FIThread*& thread) {
    delete thread;
    thread = nullptr;
}

void FIThread::Sleep(double seconds) {
    // Fractions of a microsecond are dropped.
    std::this_thread::sleep_for(std::chrono::microseconds(static_cast<long long>(seconds * 1000000)));
}

void FSleep(unsigned int milliseconds) { FIThread::Sleep(milliseconds * 0.001); }
