#include "Library/lib_ImageProc/Src/FCache.h"

#include <algorithm>
#include <string>

#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Memory = FCacheObject::Memory;

constexpr char kLine[] = "========================================================================\n";

// A label as the log shows it. It takes no memory: what is logged here may be that there is none.
struct LogText {
    explicit LogText(const unsigned short* label) {
        if (label) utoastr(label, text, sizeof text);
    }
    char text[1024] = "";
};

std::string WithCommas(uint32_t number) {
    std::string text = std::to_string(number);
    for (size_t at = text.size(); at > 3;) text.insert(at -= 3, 1, ',');
    return text;
}

}  // namespace

static FCache& TheCache() {
    static FCache cache;
    return cache;
}

FICache* FICache::Create() { return &TheCache(); }

bool FCacheNeedMemoryHandler() { return TheCache().DiscardOne(); }

FCache::~FCache() {
    // Caller memory may be gone by now, so those objects end without their handlers.
    std::erase_if(m_aUnlisted, [](const Object& object) { return object->m_eMemory == Memory::Caller; });
    DiscardIf(m_aUnlisted, [](const FCacheObject&) { return true; });
    DiscardIf(m_aObjects, [](const FCacheObject&) { return true; });
}

void FCache::SetCacheMemoryPool(unsigned char* base, uint32_t size) {
    std::lock_guard allocation(m_AllocationLock);
    m_Pool.Install(base, size);
}

void FCache::ReleaseCacheMemoryPool() {
    std::lock_guard allocation(m_AllocationLock);
    auto inPool = [](const FCacheObject& object) { return object.m_eMemory == Memory::Pool; };
    DiscardIf(m_aObjects, inPool);
    DiscardIf(m_aUnlisted, inPool);
    m_Pool.Release();
}

void FCache::FlushCache(uint32_t minimum) {
    std::lock_guard allocation(m_AllocationLock);
    while (DiscardOne(minimum, false)) {
    }
}

bool FCache::Exists(const unsigned short* label, uint32_t size) {
    std::lock_guard hold(m_ObjectLock);
    return Find(label, size) != m_aObjects.end();
}

FICacheObject* FCache::Alloc(const unsigned short* label, uint32_t size) {
    std::lock_guard allocation(m_AllocationLock);
    {
        std::lock_guard hold(m_ObjectLock);
        if (auto found = Find(label, size); found != m_aObjects.end()) {
            ++(*found)->m_uiReferences;
            return found->get();
        }
    }
    if (!size) return nullptr;

    FDebugPrintf("Allocating large object: size = %s\n", WithCommas(size).c_str());
    FDebugPrintf(" Label = %s\n", LogText(label).text);
    MakeRoomInPool(size);
    if (m_uiMaxSize <= uint64_t{size} + kObjectOverhead) {
        FDebugPrintf("Cache is full! Label = '%s' Size Requested = %d\n", LogText(label).text, static_cast<int>(size));
        PrintDebug();
        return nullptr;
    }
    Object object = MakeObject(label, size);
    while (!object && DiscardOne(0, false)) object = MakeObject(label, size);
    if (!object) {
        int used = static_cast<int>(GetUsedSize());
        FDebugPrintf("Cannot reduce the size of Cache from %d to %d\n", used, used);
        FDebugPrintf("Allocation of cache obj failed!. Size Requested = %d '%s'\n", static_cast<int>(size),
                     LogText(label).text);
        PrintDebug();
        return nullptr;
    }
    std::lock_guard hold(m_ObjectLock);
    return m_aObjects.emplace_back(std::move(object)).get();
}

FICacheObject* FCache::AllocWithPtr(const unsigned short* label, void* memory, uint32_t size) {
    if (!memory || !size) return nullptr;
    FDebugPrintf("FCache::AllocWithPtr - Size = %d\n", static_cast<int>(size));
    auto object = std::make_unique<FCacheObject>(m_ObjectLock, label, Memory::Caller, memory, size);
    std::lock_guard hold(m_ObjectLock);
    return m_aUnlisted.emplace_back(std::move(object)).get();
}

void FCache::FreeCallerMemoryObjects() {
    std::lock_guard allocation(m_AllocationLock);
    DiscardIf(m_aUnlisted, [](const FCacheObject& object) { return object.m_eMemory == Memory::Caller; });
}

void FCache::FreeCallerMemoryObject(FICacheObject*& object) {
    std::lock_guard allocation(m_AllocationLock);
    DiscardIf(m_aUnlisted, [&](const FCacheObject& other) { return &other == object; });
    object = nullptr;
}

void FCache::RemoveFromCache(const unsigned short* label) {
    std::lock_guard hold(m_ObjectLock);
    auto found = Find(label, 0);
    if (found == m_aObjects.end()) return;
    m_aUnlisted.push_back(std::move(*found));
    m_aObjects.erase(found);
}

void FCache::RemoveAllWithLabel(const FUnicodeStr& fragment) {
    std::lock_guard allocation(m_AllocationLock);
    DiscardIf(m_aObjects, [&](FCacheObject& object) { return object.m_usLabel.StrStr(fragment) != nullptr; });
}

FArray<FUnicodeStr> FCache::GetCacheLabelList() {
    std::lock_guard hold(m_ObjectLock);
    FArray<FUnicodeStr> labels;
    for (const Object& object : m_aObjects) labels.Add(object->m_usLabel);
    return labels;
}

void FCache::PrintDebug() {
    FDebugPrintf("FCache debug dump:\nCache size: %d\nIn use: %d\n=========================\n",
                 static_cast<int>(m_uiMaxSize), static_cast<int>(GetUsedSize()));
    std::lock_guard hold(m_ObjectLock);
    for (size_t i = 0; i < m_aObjects.size(); ++i) {
        const FCacheObject& object = *m_aObjects[i];
        FDebugPrintf("Entry %4d: size %9d ptr 0x%08X refcount %1d priority %2d '%s'\n", static_cast<int>(i),
                     static_cast<int>(object.m_uiSize), LogAddress(object.m_pData),
                     static_cast<int>(object.m_uiReferences), static_cast<int>(object.m_uiPriority),
                     LogText(object.m_usLabel).text);
    }
    FDebugPrintf("=========================\n");
}

uint64_t FCache::SizeDiscardable() {
    std::lock_guard hold(m_ObjectLock);
    uint64_t size = 0;
    for (const Object& object : m_aObjects) size += object->m_uiReferences ? 0 : object->m_uiSize;
    return size;
}

bool FCache::DiscardOne() {
    std::lock_guard allocation(m_AllocationLock);
    return DiscardOne(0, false);
}

FCache::Objects::iterator FCache::Find(const unsigned short* label, uint32_t size) {
    return std::find_if(m_aObjects.begin(), m_aObjects.end(), [&](const Object& object) {
        return object->m_usLabel == label && (!size || object->m_uiSize == size);
    });
}

uint64_t FCache::GetUsedSize() {
    std::lock_guard hold(m_ObjectLock);
    uint64_t used = 0;
    for (const Object& object : m_aObjects) used += object->m_uiSize + kObjectOverhead;
    return used;
}

FCache::Object FCache::MakeObject(const unsigned short* label, uint32_t size) try {
    {
        std::lock_guard hold(m_ObjectLock);
        m_aObjects.reserve(m_aObjects.size() + 1);  // whoever has its memory gets onto the list
    }
    auto object = std::make_unique<FCacheObject>(m_ObjectLock, label, Memory::Heap, nullptr, size);
    if (m_Pool.IsInstalled()) {
        object->m_pData = m_Pool.Take(size);
        DumpPool();
        if (object->m_pData) {
            object->m_eMemory = Memory::Pool;
            return object;
        }
        FDebugPrintf(kLine);
        FDebugPrintf("Failed to allocate BIG object from Memory Pool [size = %8d]\n", static_cast<int>(size));
        DumpPool();
        FDebugPrintf(kLine);
    }
    object->m_pData = new unsigned char[size];
    return object;
} catch (...) {
    FDebugPrintf("Caught an exception while calling AllocObject!!\n");
    FDebugPrintf("uiSize = %d; pObj = 0x%X\n", static_cast<int>(size), 0);
    PrintDebug();
    return nullptr;
}

void FCache::MakeRoomInPool(uint32_t size) {
    if (FCachePool::GetTakenSize(size) > m_Pool.GetSize()) return;  // no eviction would help
    while (!m_Pool.HasRoom(size) && DiscardOne(0, true)) {
    }
}

bool FCache::DiscardOne(uint32_t minimum, bool poolOnly) {
    Object victim;
    {
        std::lock_guard hold(m_ObjectLock);
        uint32_t lowest = 0xFFFFFFFF;  // objects of this priority stay
        auto found = m_aObjects.end();
        for (auto at = m_aObjects.begin(); at != m_aObjects.end(); ++at) {
            const FCacheObject& object = **at;
            if (object.m_uiReferences || object.m_uiPriority >= lowest || object.m_uiSize < minimum) continue;
            if (poolOnly && object.m_eMemory != Memory::Pool) continue;
            lowest = object.m_uiPriority;
            found = at;
        }
        if (found == m_aObjects.end()) return false;
        victim = std::move(*found);
        m_aObjects.erase(found);
    }
    Discard(std::move(victim));
    return true;
}

template <class Matches>
void FCache::DiscardIf(Objects& objects, Matches matches) {
    for (;;) {
        Object victim;
        {
            std::lock_guard hold(m_ObjectLock);
            auto found = std::find_if(objects.begin(), objects.end(), [&](Object& object) { return matches(*object); });
            if (found == objects.end()) return;
            victim = std::move(*found);
            objects.erase(found);
        }
        Discard(std::move(victim));
    }
}

void FCache::Discard(Object object) {
    if (object->m_pDiscard) object->m_pDiscard(object.get());
    FDebugPrintf("FCache::FreeObject - Alloc Size = %d; ptr = 0x%X; label =\n %s\n", static_cast<int>(object->m_uiSize),
                 LogAddress(object->m_pData), LogText(object->m_usLabel).text);
    if (object->m_eMemory == Memory::Pool) {
        m_Pool.Give(object->m_pData, object->m_uiSize);
        DumpPool();
    }
}

void FCache::DumpPool() {
    FDebugPrintf("FCache DumpAllocatedPool:\nCache size: %d\nIn use: %d\n=========================\n",
                 static_cast<int>(m_uiMaxSize), static_cast<int>(GetUsedSize()));
    {
        std::lock_guard hold(m_ObjectLock);
        for (size_t i = 0; i < m_aObjects.size(); ++i) {
            const FCacheObject& object = *m_aObjects[i];
            if (object.m_eMemory != Memory::Pool) continue;
            FDebugPrintf("Entry %d: size %d alloc size %d ptr 0x%08X refcount %d priority %d\n", static_cast<int>(i),
                         static_cast<int>(object.m_uiSize), static_cast<int>(FCachePool::GetTakenSize(object.m_uiSize)),
                         LogAddress(object.m_pData), static_cast<int>(object.m_uiReferences),
                         static_cast<int>(object.m_uiPriority));
        }
        FDebugPrintf("=========================\n");
    }
    m_Pool.DumpFreeList();
}
