// Lends the large blocks of working memory that the plug-in and its engines use. A block exists while it is lent: it
// comes zeroed, takes memory only where it is touched, and behind it lies a page that nobody may touch.

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <mutex>

#include "BuildSettings.h"
#include "interface/EngineInterface.h"
#include "platform/surfacebroker/SurfaceTest.h"

namespace {

struct SizeClass {
    int32_t count, megabytes;
};
struct Lent {
    void* block;  // null in an unused place
    size_t bytes;
    int sizeClass;
};

std::mutex gMutex;
SizeClass gClasses[10];  // classes 1 to 10
Lent gLent[64];
SurfaceTestRecord gTest;

int CountFree(int sizeClass) {
    auto lent = std::count_if(std::begin(gLent), std::end(gLent),
                              [&](const Lent& entry) { return entry.block && entry.sizeClass == sizeClass; });
    return gClasses[sizeClass - 1].count - static_cast<int>(lent);
}

// The smallest class with a free block of that size, of equals the last; 0 when there is none.
int ChooseClass(int megabytes) {
    int best = 0;
    for (int i = 1; i <= 10; ++i) {
        int size = gClasses[i - 1].megabytes;
        if (size >= megabytes && CountFree(i) > 0 && (best == 0 || size <= gClasses[best - 1].megabytes)) best = i;
    }
    return best;
}

size_t PageBytes() { return static_cast<size_t>(sysconf(_SC_PAGESIZE)); }

void* Map(size_t bytes) {
    void* block = mmap(nullptr, bytes + PageBytes(), PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (block == MAP_FAILED) return nullptr;
    if (mprotect(block, bytes, PROT_READ | PROT_WRITE) != 0) {
        munmap(block, bytes + PageBytes());
        return nullptr;
    }
    madvise(block, bytes, MADV_HUGEPAGE);  // four times faster to fill at first use
    return block;
}

void Unmap(Lent& entry) {
    munmap(entry.block, entry.bytes + PageBytes());
    entry = {};
    --gTest.lent;
}

}  // namespace

LIBRARY_ENTRY SurfaceTestRecord* SurfaceTest() { return &gTest; }

LIBRARY_ENTRY int GetHwInfo(const char* key, void* info16) {
    if (!key || !info16 || gTest.refuseKey || std::strncmp(key, ENGINE_HANDSHAKE, 11) != 0) return -1;
    const uint64_t info[2] = {static_cast<uint64_t>(sysconf(_SC_NPROCESSORS_ONLN)),
                              static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * PageBytes()};
    std::memcpy(info16, info, sizeof info);
    return 0;
}

// Declaring the classes again keeps what is lent.
LIBRARY_ENTRY int InitSurface(const int32_t (*classes)[2]) {
    if (!classes) return -1;
    std::lock_guard lock(gMutex);
    std::memcpy(gClasses, classes, sizeof gClasses);
    return 0;
}

LIBRARY_ENTRY int GetSurface(int megabytes, void** block, uint32_t* info) {
    if (megabytes <= 0 || !block || !info) return -1;
    std::lock_guard lock(gMutex);
    if (gTest.refuseGrant > 0 && --gTest.refuseGrant == 0) return -1;
    const int sizeClass = ChooseClass(megabytes);
    Lent* place = std::find_if(std::begin(gLent), std::end(gLent), [](const Lent& entry) { return !entry.block; });
    if (sizeClass == 0 || place == std::end(gLent)) return -1;
    const size_t bytes = static_cast<size_t>(megabytes) << 20;
    void* memory = Map(bytes);
    if (!memory) return -1;

    *info = static_cast<uint32_t>(std::min(CountFree(sizeClass), 255) << 24 | sizeClass << 16 | (place - gLent));
    *place = {memory, bytes, sizeClass};
    *block = memory;
    ++gTest.lent;
    return 0;
}

LIBRARY_ENTRY int ReturnSurface(void* block, uint32_t info) {
    std::lock_guard lock(gMutex);
    for (Lent& entry : gLent) {
        if (!block || entry.block != block) continue;
        Unmap(entry);
        return 0;
    }
    return -1;
}

// Nobody adds blocks to the classes.
LIBRARY_ENTRY int AddSurface(uint32_t* value) { return 0; }
LIBRARY_ENTRY int DeleteAddSurface() { return 0; }

LIBRARY_ENTRY int EndSurface() {
    std::lock_guard lock(gMutex);
    gTest.unreturned = gTest.lent;
    for (Lent& entry : gLent)
        if (entry.block) Unmap(entry);
    std::fill(std::begin(gClasses), std::end(gClasses), SizeClass{});
    return 0;
}
