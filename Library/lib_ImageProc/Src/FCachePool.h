#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// Carves small objects out of one block, first fit, in steps of 2048 bytes. Very large objects come from its low end
// and all others from its high end, so that they do not interleave. The last free block is never handed out whole. It
// has no lock of its own.
class FCachePool {
public:
    static constexpr uint32_t kStep = 2048;
    static constexpr uint32_t kBigObject = 250'000'001;

    // Takes over a block made with new[]. Throws when there is one already.
    void Install(unsigned char* base, uint32_t size);
    void Release() { *this = FCachePool(); }
    bool IsInstalled() const { return m_pBase != nullptr; }

    static uint64_t GetTakenSize(uint32_t size) { return (uint64_t{size} + kStep - 1) & ~uint64_t{kStep - 1}; }
    bool HasRoom(uint32_t size) const;
    uint32_t GetSize() const { return m_uiSize; }
    unsigned char* Take(uint32_t size);  // null when nothing fits; throws when only the last free block does, exactly
    void Give(unsigned char* data, uint32_t size);
    void CheckPtr(const void* address) const;  // reports one behind the block
    void DumpFreeList() const;

private:
    struct Block {
        unsigned char* start;
        uint64_t size;
    };

    std::unique_ptr<unsigned char[]> m_pBase;
    uint32_t m_uiSize = 0;
    size_t m_uiObjects = 0;      // that are out
    std::vector<Block> m_aFree;  // by address; no two touch
};
