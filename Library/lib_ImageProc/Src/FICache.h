#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FArray.h"

// One labelled object of the image cache. The label says what produced its content.
class FICacheObject {
public:
    using Handler = void (*)(FICacheObject*);

    virtual ~FICacheObject() = default;
    virtual void AddRef() = 0;
    virtual void RemoveRef() = 0;
    virtual void* GetPtr() const = 0;
    virtual uint32_t GetSize() const = 0;
    virtual uint32_t GetPriority() const = 0;  // lower ones are given up first
    virtual void SetPriority(uint32_t priority) = 0;
    virtual unsigned short const* GetLabel() const = 0;
    virtual void SetLabel(unsigned short const* label) = 0;
    virtual unsigned short const* GetFileLabel() const = 0;
    virtual void SetFileLabel(unsigned short const* label) = 0;
    virtual void SetDiscardHandler(Handler handler) = 0;      // called before the object goes
    virtual void SetMemoryMovedHandler(Handler handler) = 0;  // called after its memory has moved
    // The object's memory has been moved to `memory`: runs the memory-moved handler. Caller memory only.
    virtual void MoveTo(void* memory) = 0;
};

// The one image cache of an engine library: labelled, reference-counted memory, and a folder of spill files (the
// memory bridge) for intermediates that had to give up their memory.
class FICache {
public:
    static FICache* Create();
    static void Destroy(FICache*& cache) { (void)cache; }
    virtual ~FICache() = default;

    // A block from which small objects are carved. It can be installed once; the cache takes it over and frees it
    // (with delete[]) at its end or with ReleaseCacheMemoryPool.
    virtual void SetCacheMemoryPool(unsigned char* base, uint32_t size) = 0;
    virtual void ReleaseCacheMemoryPool() = 0;
    virtual void FlushCache() = 0;
    virtual void FlushCache(FUnicodeStr& fragment) = 0;
    virtual void FlushCache(FUnicodeStr& a, FUnicodeStr& b, FUnicodeStr& c) = 0;
    virtual void FlushCache(uint32_t minimum) = 0;  // frees unreferenced objects of at least that size
    virtual void DumpCache() = 0;
    virtual void SetCacheMaxSize(uint32_t size) = 0;  // the limit of one request
    virtual uint32_t GetCacheMaxSize() = 0;
    virtual bool Exists(unsigned short const* label, uint32_t size) = 0;
    // The object with that label, existing or new, with a reference for the caller; null when there is no room. Size 0
    // only looks.
    virtual FICacheObject* Alloc(unsigned short const* label, uint32_t size) = 0;
    // Wraps memory that the caller keeps. Such an object is never found by label; the cache owns its record and frees
    // it with FreeCallerMemoryObjects.
    virtual FICacheObject* AllocWithPtr(unsigned short const* label, void* memory, uint32_t size) = 0;
    // Discards every object over caller memory. All handles on them must have been let go.
    virtual void FreeCallerMemoryObjects() = 0;
    // Discards this object over caller memory; the pointer is cleared.
    virtual void FreeCallerMemoryObject(FICacheObject*& object) = 0;
    virtual void RemoveFromCache(unsigned short const* label) = 0;
    // Removes and frees every listed object whose label contains the fragment, whoever refers to it.
    virtual void RemoveAllWithLabel(FUnicodeStr const& fragment) = 0;
    virtual FArray<FUnicodeStr> GetCacheLabelList() = 0;
    virtual void PrintDebug() = 0;

    // The memory bridge. Files are found by label.
    virtual void SendObjectToMemBridge(FICacheObject* object, void const* data) = 0;
    // False when nothing was restored: the object's content is then unusable.
    virtual bool AccessObjectFromMemBridge(FUnicodeStr label, FICacheObject* target) = 0;
    virtual void DumpMemBridge() = 0;
    virtual bool DeleteObjectFromMemBridge(FUnicodeStr label) = 0;
    virtual bool DeleteMemBridge() = 0;
    virtual FICacheObject* FindObjectMemBridge(FUnicodeStr label) = 0;
    virtual void SetMemBridgeLocation(FUnicodeStr location) = 0;
    virtual FUnicodeStr GetMemBridgeLocation() = 0;         // as it was given
    virtual bool ExistsInMemBridge(FUnicodeStr label) = 0;  // the file is there and whole
    virtual void FlushMemBridgeFile(FUnicodeStr& fileLabel) = 0;
    virtual void FlushMemBridge(FUnicodeStr& fragment) = 0;
    virtual bool AccessPixmapFromMemBridge(FUnicodeStr label, FPixmap* map) = 0;
    virtual void SendPixmaptoMemBridge(FUnicodeStr label, FPixmap* map) = 0;
    virtual int AccessPixmapOfObjectFromMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                                  FPixmap::Type type) = 0;
    virtual int SendPixmapOfObjectToMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                              FPixmap::Type type) = 0;
};
