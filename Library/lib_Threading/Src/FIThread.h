#pragma once

// A running thread. Its owner ends it with Destroy, which waits for the function to return.
class FIThread {
public:
    enum Priority : unsigned int { Normal = 2 };  // stored, never applied

    static constexpr int kRunning = static_cast<int>(0xABCDEFAB);
    static constexpr int kEndedByException = static_cast<int>(0xDEADBEEF);

    virtual bool HasExited() const = 0;
    virtual int GetExitValue() const = 0;  // kRunning until the function has ended
    virtual void SetPriority(Priority priority) = 0;
    virtual Priority GetPriority() const = 0;
    virtual ~FIThread() = default;

    // Throws a C string when the thread cannot be started.
    static FIThread* Create(int (*function)(void*), void* argument, Priority priority);
    static void Destroy(FIThread*& thread);
    static void Sleep(double seconds);
    static void Yield() {}
};

void FSleep(unsigned int milliseconds);
