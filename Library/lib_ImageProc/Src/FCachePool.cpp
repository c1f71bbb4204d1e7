/*
 * Hands out and takes back pieces of one memory block by keeping a list of its free blocks. Take
 * cuts a piece off one end of a free block; Give puts it back and joins it with free neighbours.
 * Give relies on list capacity that Take reserved, and must get the size that Take got, since the
 * pool keeps no record of it.
 */
#include "Library/lib_ImageProc/Src/FCachePool.h"

#include <algorithm>
#include <utility>

#include "Library/lib_ImageProc/Src/FCacheObject.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr char kUnit[] = "Library/lib_ImageProc/Src/FCache";

}  // namespace

void FCachePool::Install(unsigned char* base, uint32_t size) {
    if (IsInstalled()) AssertError(kUnit, __LINE__, "m_FreeListHead == NULL", 0, 0);
    // Owned here first, so that the memory is freed if push_back throws, while m_pBase stays null
    // and the pool still counts as not installed.
    std::unique_ptr<unsigned char[]> block(base);
    m_aFree.push_back({base, size});
    m_pBase = std::move(block);
    m_uiSize = size;
}

bool FCachePool::HasRoom(uint32_t size) const {
    return std::any_of(m_aFree.begin(), m_aFree.end(),
                       [&](const Block& block) { return block.size >= GetTakenSize(size); });
}

unsigned char* FCachePool::Take(uint32_t size) {
    uint64_t taken = GetTakenSize(size);
    bool big = size >= kBigObject;
    const char* kind = big ? "BIG" : "nonBIG";
    auto fits = [&](const Block& block) { return block.size >= taken; };
    auto found = m_aFree.end();
    if (big) {
        found = std::find_if(m_aFree.begin(), m_aFree.end(), fits);
    } else if (auto last = std::find_if(m_aFree.rbegin(), m_aFree.rend(), fits); last != m_aFree.rend()) {
        found = last.base() - 1;
    }
    if (found == m_aFree.end()) {
        FDebugPrintf("Failed to allocate %s object from Memory Pool [ptr = 0x%7X size = %8d]\n", kind, 0,
                     static_cast<int>(taken));
        return nullptr;
    }
    if (found->size == taken && m_aFree.size() == 1) {
        FDebugPrintf("Unlikely case where single remaining free block exactly fits latest request\n");
        FDebugPrintf("We throw an exception\n");
        F_ASSERT(kUnit, 0);
    }
    // reserve may move the list and invalidate found, so its index is kept. It also comes before
    // any change, so that a throw leaves the pool as it was.
    const auto place = found - m_aFree.begin();
    m_aFree.reserve(m_aFree.size() + m_uiObjects + 1);  // each may come back as a block, and Give must not fail
    ++m_uiObjects;
    found = m_aFree.begin() + place;
    // A request for 3000 bytes takes 4096: from a free block of 10240 at offset 0 it gets offset
    // 6144, and the block keeps its start with 6144 bytes left.
    unsigned char* data = big ? found->start : found->start + found->size - taken;
    FDebugPrintf("Allocated %s object from %s of Memory Pool [ptr = 0x%7X size = %8d]\n", kind, big ? "top" : "bottom",
                 LogAddress(data), static_cast<int>(taken));
    if (big) found->start += taken;
    found->size -= taken;
    if (found->size == 0) m_aFree.erase(found);
    return data;
}

void FCachePool::Give(unsigned char* data, uint32_t size) {
    uint64_t taken = GetTakenSize(size);
    --m_uiObjects;
    auto above = std::find_if(m_aFree.begin(), m_aFree.end(), [&](const Block& block) { return block.start >= data; });
    auto block = m_aFree.insert(above, {data, taken});
    // Joined with the upper neighbour first, so that the lower one then takes in both: 2048 bytes
    // given back between two free blocks of 2048 leave one of 6144.
    if (auto next = block + 1; next != m_aFree.end() && block->start + block->size == next->start) {
        block->size += next->size;
        m_aFree.erase(next);
    }
    if (block != m_aFree.begin() && block[-1].start + block[-1].size == block->start) {
        block[-1].size += block->size;
        m_aFree.erase(block);
    }
    FDebugPrintf("Deleted object from Memory Pool [ptr = 0x%7X size = %8d]\n", LogAddress(data),
                 static_cast<int>(taken));
}

void FCachePool::CheckPtr(const void* address) const {
    if (address < m_pBase.get() + m_uiSize) return;
    FDebugPrintf("CheckPtr- BAD POINTER [ptr = 0x%08X]\n", LogAddress(address));
}

void FCachePool::DumpFreeList() const {
    FDebugPrintf("\nFREE LIST\n");
    for (const Block& block : m_aFree) {
        // prev and next are addresses of list entries, not of pool memory.
        FDebugPrintf("FREEBLOCK: ptr = 0x%8X size = %9d prev = 0x%08X next = 0x%08X\n", LogAddress(block.start),
                     static_cast<int>(block.size), &block == &m_aFree.front() ? 0 : LogAddress(&block - 1),
                     &block == &m_aFree.back() ? 0 : LogAddress(&block + 1));
    }
    FDebugPrintf("\n");
}
