/*
 * Puts threads to sleep on one flag guarded by a mutex. Wait and WaitAndClear both go through
 * WaitLocked, which returns with the lock still held, so that testing and clearing the flag is one
 * step and two waiters cannot both take the same signal.
 */
#include "Library/lib_Threading/Src/FSyncObject.h"

#include <chrono>

bool FSyncObject::Wait(int timeout) {
    std::unique_lock lock(m_Lock);
    return WaitLocked(lock, timeout);
}

bool FSyncObject::IsSet() const {
    std::lock_guard lock(m_Lock);
    return m_bSignalled;
}

bool FSyncObject::WaitAndClear(int timeout) {
    std::unique_lock lock(m_Lock);
    if (!WaitLocked(lock, timeout)) return false;
    m_bSignalled = false;
    return true;
}

void FSyncObject::Signal(bool signalled) {
    std::lock_guard lock(m_Lock);
    m_bSignalled = signalled;
    if (signalled) m_Condition.notify_one();  // under the lock: a woken waiter may destroy this object
}

bool FSyncObject::WaitLocked(std::unique_lock<std::mutex>& lock, int timeout) {
    auto signalled = [this] { return m_bSignalled; };
    if (timeout == -1) {
        m_Condition.wait(lock, signalled);
    } else if (timeout > 0) {
        m_Condition.wait_for(lock, std::chrono::milliseconds(timeout), signalled);
    }
    // With a time-out of 0 neither branch has slept, and this is the flag as it stands.
    return m_bSignalled;
}

int WaitForAnyObject(FSyncObject** objects, int count, int) {
    for (int i = 0; i < count; ++i) {
        if (objects[i]->IsSet()) return i;
    }
    return -1;
}
