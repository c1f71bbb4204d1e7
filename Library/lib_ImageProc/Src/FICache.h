#pragma once

#include <cstdint>
#include <memory>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Threading/Src/FSyncObject.h"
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
    virtual const unsigned short* GetLabel() const = 0;
    virtual void SetLabel(const unsigned short* label) = 0;
    virtual const unsigned short* GetFileLabel() const = 0;
    virtual void SetFileLabel(const unsigned short* label) = 0;
    virtual void SetDiscardHandler(Handler handler) = 0;      // called before the object goes
    virtual void SetMemoryMovedHandler(Handler handler) = 0;  // called after its memory has moved
    // The object's memory has been moved to `memory`: runs the memory-moved handler. Caller memory only.
    virtual void MoveTo(void* memory) = 0;
    virtual FMutex& GetMutex() = 0;                     // whoever writes the object's content holds it
    virtual void Keep(std::shared_ptr<void> item) = 0;  // something that ends with the object
};

// The one image cache of an engine library: labelled, reference-counted memory, and a folder of spill files (the
// memory bridge) for intermediates that had to give up their memory.
class FICache {
public:
    static FICache* Create();
    static void Destroy(FICache*& cache) { (void)cache; }
    virtual ~FICache() = default;

    // A block from which small objects are carved. It can be installed once; the cache takes it over and frees it
    // (with delete[]) at its end or with ReleaseCacheMemoryPool, and with it the objects that lie there.
    virtual void SetCacheMemoryPool(unsigned char* base, uint32_t size) = 0;
    virtual void ReleaseCacheMemoryPool() = 0;
    // These three free nothing: an object goes when its room is needed.
    virtual void FlushCache() = 0;
    virtual void FlushCache(FUnicodeStr& fragment) = 0;
    virtual void FlushCache(FUnicodeStr& a, FUnicodeStr& b, FUnicodeStr& c) = 0;
    virtual void FlushCache(uint32_t minimum) = 0;  // frees unreferenced objects of at least that size
    virtual void DumpCache() = 0;
    virtual void SetCacheMaxSize(uint32_t size) = 0;  // the limit of one request
    virtual uint32_t GetCacheMaxSize() = 0;
    virtual bool Exists(const unsigned short* label, uint32_t size) = 0;
    // The object with that label, existing or new, with a reference for the caller; null when there is no room. Size 0
    // only looks.
    virtual FICacheObject* Alloc(const unsigned short* label, uint32_t size) = 0;
    // Wraps memory that the caller keeps. Such an object is never found by label; the cache owns its record and frees
    // it with FreeCallerMemoryObjects.
    virtual FICacheObject* AllocWithPtr(const unsigned short* label, void* memory, uint32_t size) = 0;
    // Discards every object over caller memory. All handles on them must have been let go.
    virtual void FreeCallerMemoryObjects() = 0;
    // Discards this object over caller memory; the pointer is cleared.
    virtual void FreeCallerMemoryObject(FICacheObject*& object) = 0;
    // Takes the object off the list. It lives on for those who hold it, until the cache ends.
    virtual void RemoveFromCache(const unsigned short* label) = 0;
    // Removes and frees every listed object whose label contains the fragment, whoever refers to it.
    virtual void RemoveAllWithLabel(const FUnicodeStr& fragment) = 0;
    virtual FArray<FUnicodeStr> GetCacheLabelList() = 0;
    virtual void PrintDebug() = 0;

    // The memory bridge. Files are found by label; a new one takes the place of an older one of its label. `data` are
    // the bytes to write, null for the object's own.
    virtual void SendObjectToMemBridge(FICacheObject* object, const void* data) = 0;
    // Fills a cached image of the same size. False when that did not work: the image's content is then unusable.
    virtual bool AccessObjectFromMemBridge(FUnicodeStr label, FICacheObject* target) = 0;
    virtual void DumpMemBridge() = 0;
    virtual bool DeleteObjectFromMemBridge(FUnicodeStr label) = 0;
    virtual bool DeleteMemBridge() = 0;
    // Tells labels and size of what was sent; its memory is gone.
    virtual FICacheObject* FindObjectMemBridge(FUnicodeStr label) = 0;
    virtual void SetMemBridgeLocation(FUnicodeStr location) = 0;
    // How many bytes stay in memory before files are written.
    virtual void SetMemBridgeMemory(uint64_t bytes) = 0;
    virtual FUnicodeStr GetMemBridgeLocation() = 0;         // as given; a default one in place of a missing folder
    virtual bool ExistsInMemBridge(FUnicodeStr label) = 0;  // the file is there and whole
    virtual void FlushMemBridgeFile(FUnicodeStr& fileLabel) = 0;
    virtual void FlushMemBridge(FUnicodeStr& fragment) = 0;
    virtual bool AccessPixmapFromMemBridge(FUnicodeStr label, FPixmap* map) = 0;
    virtual void SendPixmaptoMemBridge(FUnicodeStr label, FPixmap* map) = 0;
    // The rows of a cached image in a file of the caller's name. 1, or what failed: -1 open to write, -2 write, -3 open
    // to read, -4 read. Types other than Mono8, SMono16, Flt32RGB and Flt32Mono are left alone.
    virtual int AccessPixmapOfObjectFromMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                                  FPixmap::Type type) = 0;
    virtual int SendPixmapOfObjectToMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                              FPixmap::Type type) = 0;
};
