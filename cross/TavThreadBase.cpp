/*
 * Runs one worker loop: it asks IsNextJob for work, runs DoThreadJob with m_lock released, then
 * posts a notice that has the main thread call OnJobCompleted. Cancelling and terminating are
 * flags kept under m_lock. A running job isn't interrupted: it has to ask IsJobCanceled by itself,
 * and StopThread waits until it returns.
 */
#include "cross/TavThreadBase.h"

#include <chrono>
#include <exception>
#include <new>

void TavThreadBase::StartThreadJob() {
    {
        // The lock matters even when the flag is false already: the worker holds it from the
        // refusal of IsNextJob until it waits, so the wake-up can't fall in between and be lost.
        const std::lock_guard guard(m_lock);
        m_bTerminate = false;
    }
    m_wakeUp.notify_one();
    if (m_thread.joinable()) return;
    try {
        m_thread = std::thread(&TavThreadBase::RunInternal, this);
    } catch (const std::exception&) {  // no thread to be had; the next call tries again
    }
}

void TavThreadBase::RequestJobCancel() {
    const std::lock_guard guard(m_lock);
    m_bCancel = m_eStatus == Running;
}

bool TavThreadBase::IsJobCanceled() const {
    const std::lock_guard guard(m_lock);
    return m_bCancel;
}

TavThreadBase::EThreadStatus TavThreadBase::GetThreadStatus() const {
    const std::lock_guard guard(m_lock);
    return m_eStatus;
}

bool TavThreadBase::IsThreadTerminated() const {
    const std::lock_guard guard(m_lock);
    return m_bTerminate;
}

void TavThreadBase::StopThread() {
    if (!m_thread.joinable()) return;
    {
        const std::lock_guard guard(m_lock);
        m_bTerminate = true;
        m_bCancel = m_eStatus == Running;
    }
    m_wakeUp.notify_one();
    m_thread.join();
}

void TavThreadBase::RunInternal() {
    std::unique_lock guard(m_lock);
    while (!m_bTerminate) {
        if (!IsNextJob()) {
            m_eStatus = Idle;
            m_wakeUp.wait(guard);
            continue;
        }
        m_eStatus = Running;
        guard.unlock();
        DoThreadJob();
        guard.lock();
        m_eStatus = JobFinished;
        // Without memory for the notice it waits for some.
        while (!m_bCancel && !m_bTerminate && !PostNotice()) m_wakeUp.wait_for(guard, std::chrono::milliseconds(20));
        m_bCancel = false;
    }
    m_eStatus = Terminated;
}

bool TavThreadBase::PostNotice() try {
    // Queued, so that OnJobCompleted runs later from the event loop and not here, under m_lock.
    QMetaObject::invokeMethod(
        &m_notices, [this] { OnJobCompleted(); }, Qt::QueuedConnection);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}
