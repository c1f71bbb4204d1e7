/*
 * Hands out the next piece of the lent block, aligned to 64 bytes, by moving its start forward, or
 * throws before anything has changed.
 */
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

void* Scratch::CarveBytes(uint64_t count, uint64_t size, const char* log) {
    constexpr uint64_t kAlignment = 64;
    // The negated address modulo 64 is the gap to the next boundary: an address ending in 0x50
    // skips 48 bytes.
    uint64_t skip = -reinterpret_cast<uintptr_t>(m_Memory.m_pStart) % kAlignment;
    // Dividing the room, not multiplying the count, keeps a huge count from wrapping past the
    // test.
    if (skip > m_Memory.m_ullFree || count > (m_Memory.m_ullFree - skip) / size) {
        FDebugPrintf("%s", log);
        throw FExceptionLentMemory(log);
    }
    unsigned char* carved = m_Memory.m_pStart + skip;
    m_Memory.m_pStart = carved + count * size;
    m_Memory.m_ullFree -= skip + count * size;
    return carved;
}
