#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "Library/lib_ImageProc/Src/FCacheObject.h"
#include "Library/lib_ImageProc/Src/FCachePool.h"
#include "Library/lib_ImageProc/Src/FMemBridge.h"

// The image cache. Any thread may use it; a discard handler must not ask it for memory.
class FCache final : public FMemBridge {
public:
    static constexpr uint32_t kObjectOverhead = 176;  // counted for each object beside its bytes

    FCache() = default;
    ~FCache() override;

    void SetCacheMemoryPool(unsigned char* base, uint32_t size) override;
    void ReleaseCacheMemoryPool() override;
    void FlushCache() override {}
    void FlushCache(FUnicodeStr&) override {}
    void FlushCache(FUnicodeStr&, FUnicodeStr&, FUnicodeStr&) override {}
    void FlushCache(uint32_t minimum) override;
    void DumpCache() override { PrintDebug(); }
    void SetCacheMaxSize(uint32_t size) override { m_uiMaxSize = size; }
    uint32_t GetCacheMaxSize() override { return m_uiMaxSize; }
    bool Exists(const unsigned short* label, uint32_t size) override;
    FICacheObject* Alloc(const unsigned short* label, uint32_t size) override;
    FICacheObject* AllocWithPtr(const unsigned short* label, void* memory, uint32_t size) override;
    void FreeCallerMemoryObjects() override;
    void FreeCallerMemoryObject(FICacheObject*& object) override;
    void RemoveFromCache(const unsigned short* label) override;
    void RemoveAllWithLabel(const FUnicodeStr& fragment) override;
    FArray<FUnicodeStr> GetCacheLabelList() override;
    void PrintDebug() override;

    uint64_t SizeDiscardable();  // bytes in listed objects that nobody refers to
    // Discards the unreferenced object of the lowest priority, the oldest of several; false when there is none.
    bool DiscardOne();

private:
    using Object = std::unique_ptr<FCacheObject>;
    using Objects = std::vector<Object>;

    Objects::iterator Find(const unsigned short* label, uint32_t size);  // with the object lock held
    uint64_t GetUsedSize();

    // With the allocation lock held, and without the object lock.
    Object MakeObject(const unsigned short* label, uint32_t size);
    void MakeRoomInPool(uint32_t size);
    bool DiscardOne(uint32_t minimum, bool poolOnly);
    template <class Matches>
    void DiscardIf(Objects& objects, Matches matches);
    void Discard(Object object);
    void DumpPool();

    FCriticalSection m_AllocationLock;  // guards the pool; taken before the object lock, never after it
    FCriticalSection m_ObjectLock;      // guards both lists and what can change in an object
    FCachePool m_Pool;
    Objects m_aObjects;   // those that labels find, in order of insertion
    Objects m_aUnlisted;  // over caller memory, or taken off the list
    std::atomic<uint32_t> m_uiMaxSize = 125'829'120;
};

// Whoever lacks memory may ask the library's cache to give up an object; false when it has none to spare.
bool FCacheNeedMemoryHandler();
