#pragma once

#include <QObject>
#include <condition_variable>
#include <mutex>
#include <thread>

// One worker for a window: runs jobs one after the other, sleeps when there are none, and tells the main thread of each
// job that ends. All operations belong to the main thread unless they say otherwise.
class TavThreadBase {
public:
    TavThreadBase() = default;
    // Derived classes stop the worker in their own destructors: it calls them.
    virtual ~TavThreadBase() { StopThread(); }
    TavThreadBase(const TavThreadBase&) = delete;
    TavThreadBase& operator=(const TavThreadBase&) = delete;

    // There is a job; the worker starts, wakes, or comes to it after the one at hand. When the system has no thread for
    // it, the job waits for the next call.
    void StartThreadJob();
    void RequestJobCancel();     // the job that runs now, if any, is not to count
    bool IsJobCanceled() const;  // from any thread
    void StopThread();           // cancels the job that runs and waits for the worker's end

    // From any thread:
    enum EThreadStatus { Idle, Running, NotStarted, JobFinished, Terminated };
    EThreadStatus GetThreadStatus() const;
    bool IsThreadTerminated() const;  // or about to be

protected:
    // On the worker; no exception may leave them:
    virtual bool IsNextJob() = 0;  // takes the next job, if there is one; must not call the operations above
    virtual void DoThreadJob() = 0;
    // On the main thread, unless the job was cancelled or the worker stopped:
    virtual void OnJobCompleted() = 0;

private:
    void RunInternal();
    bool PostNotice();  // of a job that has ended; false when memory is short

    mutable std::mutex m_lock;  // guards the flags, and the decision that there is no job
    std::condition_variable m_wakeUp;
    EThreadStatus m_eStatus = NotStarted;
    bool m_bCancel = false;
    bool m_bTerminate = false;
    std::thread m_thread;
    QObject m_notices;  // Notices to the main thread go through it, and end with it.
};
