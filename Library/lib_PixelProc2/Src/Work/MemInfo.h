#pragma once

#include <cstddef>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// A block of work memory that somebody lends: where its free part starts, its size, and how much is free.
struct MEM_INFO {
    unsigned char* m_pStart = nullptr;
    uint64_t m_ullSize = 0;
    uint64_t m_ullFree = 0;

    MEM_INFO() = default;
    MEM_INFO(void* block, uint64_t size)
        : m_pStart(static_cast<unsigned char*>(block)), m_ullSize(size), m_ullFree(size) {}
};

// Carves the temporaries of a stage out of lent memory. What does not fit is logged and thrown as
// FExceptionLentMemory, so nothing is written before its carve and no half-made picture passes as finished. Everything
// carved since goes back when the scope that made this Scratch ends.
class Scratch {
public:
    explicit Scratch(MEM_INFO& memory) : m_Memory(memory), m_Before(memory) {}
    ~Scratch() { m_Memory = m_Before; }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    // Memory for `count` items, aligned to 64 bytes and not cleared.
    template <class T>
    T* Carve(uint64_t count, const char* log) {
        return static_cast<T*>(CarveBytes(count, sizeof(T), log));
    }
    template <class Pixel>
    FPixmapTemplate<Pixel> CarveMap(int cols, int rows, const char* log) {
        return {Carve<Pixel>(static_cast<uint64_t>(cols) * static_cast<uint64_t>(rows), log), cols, rows};
    }
    uint64_t GetFree() const { return m_Memory.m_ullFree; }

private:
    void* CarveBytes(uint64_t count, uint64_t size, const char* log);

    MEM_INFO& m_Memory;
    MEM_INFO m_Before;
};
