#pragma once

#include <condition_variable>
#include <mutex>

// A flag that threads wait on. Time-outs are in milliseconds: -1 waits for ever, 0 tries once without sleeping.
class FSyncObject {
public:
    virtual ~FSyncObject() = default;
    // Waits until the flag is true and leaves it as it is; answers the flag.
    virtual bool Wait(int timeout);
    bool IsSet() const;

protected:
    explicit FSyncObject(bool signalled) : m_bSignalled(signalled) {}
    bool WaitAndClear(int timeout);  // false when the time is over first
    void Signal(bool signalled);     // true wakes one waiter

private:
    bool WaitLocked(std::unique_lock<std::mutex>& lock, int timeout);

    mutable std::mutex m_Lock;
    std::condition_variable m_Condition;
    bool m_bSignalled;
};

// A lock that can be tried with a time-out and that any thread may give back. Not recursive.
class FMutex : public FSyncObject {
public:
    explicit FMutex(const char* name = nullptr) : FSyncObject(true) { (void)name; }
    bool Lock(int timeout = -1) { return WaitAndClear(timeout); }
    bool Unlock() {
        Signal(true);
        return true;
    }
};

// An event that a successful Wait clears again; each Set wakes one waiter.
class FEvent : public FSyncObject {
public:
    FEvent() : FSyncObject(false) {}
    void Set() { Signal(true); }
    void Clear() { Signal(false); }
    bool Wait(int timeout) override { return WaitAndClear(timeout); }
};

// A plain lock. Lowercase twins make it usable with std::lock_guard.
class FCriticalSection {
public:
    int Lock() {
        m_Lock.lock();
        return 0;
    }
    int Unlock() {
        m_Lock.unlock();
        return 0;
    }
    void lock() { m_Lock.lock(); }
    void unlock() { m_Lock.unlock(); }

private:
    std::mutex m_Lock;
};

// Holds an FMutex that was taken and gives it back at the end of the scope. Test it: taking can time out.
class FMutexHolder {
public:
    FMutexHolder() = default;
    FMutexHolder(FMutex& mutex, int timeout) : m_pMutex(mutex.Lock(timeout) ? &mutex : nullptr) {}
    FMutexHolder(FMutexHolder&& other) noexcept : m_pMutex(other.m_pMutex) { other.m_pMutex = nullptr; }
    FMutexHolder& operator=(FMutexHolder&& other) noexcept {
        if (this != &other) {
            Release();
            m_pMutex = other.m_pMutex;
            other.m_pMutex = nullptr;
        }
        return *this;
    }
    ~FMutexHolder() { Release(); }
    void Release() {
        if (m_pMutex) m_pMutex->Unlock();
        m_pMutex = nullptr;
    }
    explicit operator bool() const { return m_pMutex; }

private:
    FMutex* m_pMutex = nullptr;
};

// The first object whose flag is true now, or -1. Neither waits nor changes a flag.
int WaitForAnyObject(FSyncObject** objects, int count, int timeout);
