#pragma once

#include <pthread.h>

#include <cstddef>
#include <cstdint>

// As long as this lives, the program's n-th request for memory from now on fails, and all behind it. It counts `new`,
// on all threads and in all libraries. Requests for less than `least` bytes find memory still, and don't count.
class MemoryShortage {
public:
    explicit MemoryShortage(int64_t n, size_t least = 0);
    ~MemoryShortage();
    MemoryShortage(const MemoryShortage&) = delete;
    MemoryShortage& operator=(const MemoryShortage&) = delete;

    bool WasFelt() const;

    // Someone else's memory, who has enough.
    class Elsewhere {
    public:
        Elsewhere();
        ~Elsewhere();
        Elsewhere(const Elsewhere&) = delete;
        Elsewhere& operator=(const Elsewhere&) = delete;
    };
};

// As long as this lives, the system refuses the program any new thread.
class ThreadShortage {
public:
    ThreadShortage();
    ~ThreadShortage();
    ThreadShortage(const ThreadShortage&) = delete;
    ThreadShortage& operator=(const ThreadShortage&) = delete;

private:
    pthread_attr_t m_Usual;
};
