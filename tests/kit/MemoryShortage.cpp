/*
 * Replaces the program's global operator new and delete, so that requests for memory can be made
 * to fail on demand. The forms of new end in Take, which counts down one atomic budget that is
 * shared by all threads. MemoryShortage sets that budget and its destructor lifts it, while
 * Elsewhere takes the current thread out of the count. ThreadShortage is independent of this and
 * works through the default attributes of new threads.
 */
#include "tests/kit/MemoryShortage.h"

#include <atomic>
#include <cstdlib>
#include <limits>
#include <new>

namespace {

constexpr int64_t kPlenty = std::numeric_limits<int64_t>::max() / 2;

std::atomic<int64_t> gLeft = kPlenty;
std::atomic<size_t> gLeast = 0;
thread_local bool tElsewhere = false;

void* Take(size_t bytes, size_t alignment) {
    // fetch_sub gives the value before the subtraction: with n = 3 the budget starts at 2,
    // requests see 2, 1 and 0, and the third throws. Exempt and small requests stop at the earlier
    // conditions and leave the budget alone.
    if (!tElsewhere && bytes >= gLeast && gLeft.fetch_sub(1, std::memory_order_relaxed) <= 0) throw std::bad_alloc();
    // Rounded up because aligned_alloc wants a multiple of the alignment: 20 bytes at 16 become
    // 32.
    void* memory = std::aligned_alloc(alignment, (bytes + alignment - 1) / alignment * alignment);
    if (!memory) throw std::bad_alloc();
    return memory;
}

}  // namespace

MemoryShortage::MemoryShortage(int64_t n, size_t least) {
    gLeast = least;
    gLeft = n - 1;
}
MemoryShortage::~MemoryShortage() { gLeft = kPlenty; }
// The budget falls below 0 with the first refused request.
bool MemoryShortage::WasFelt() const { return gLeft < 0; }

MemoryShortage::Elsewhere::Elsewhere() { tElsewhere = true; }
MemoryShortage::Elsewhere::~Elsewhere() { tElsewhere = false; }

ThreadShortage::ThreadShortage() {
    pthread_getattr_default_np(&m_Usual);
    pthread_attr_t huge;
    pthread_attr_init(&huge);
    pthread_attr_setstacksize(&huge, size_t{1} << 60);  // there is no room for such a stack
    pthread_setattr_default_np(&huge);
}
ThreadShortage::~ThreadShortage() { pthread_setattr_default_np(&m_Usual); }

// The forms that are not here call these.
void* operator new(size_t bytes) { return Take(bytes, __STDCPP_DEFAULT_NEW_ALIGNMENT__); }
void* operator new(size_t bytes, const std::nothrow_t&) noexcept {  // the address sanitizer has its own
    try {
        return operator new(bytes);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}
void* operator new[](size_t bytes) { return operator new(bytes); }  // likewise
void* operator new[](size_t bytes, const std::nothrow_t& nothrow) noexcept { return operator new(bytes, nothrow); }
void* operator new(size_t bytes, std::align_val_t alignment) { return Take(bytes, static_cast<size_t>(alignment)); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory, size_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory, size_t, std::align_val_t) noexcept { std::free(memory); }
