/*
 * Provides the host's handles and pixel buffers as plain heap objects, so locking merely answers
 * an address and unlocking has nothing to do. Both kinds share one counter, which rises when a
 * block is made and falls when Give deletes it.
 */
#include "platform/host/HostMemory.h"

#include <memory>
#include <new>

struct HostBufferBlock {
    std::unique_ptr<uint8_t[]> bytes;
};

namespace {

constexpr int32_t BufferSpace = 256 << 20;

// A plain int, which relies on the suites being called from one thread.
int gInUse = 0;

template <class Block>
void Give(Block* block) {
    // Null may be given back and leaves the count alone.
    if (block) --gInUse;
    delete block;
}

}  // namespace

int HostBlocksInUse() { return gInUse; }

HostHandle MakeHandle(std::vector<uint8_t> bytes) {
    ++gInUse;
    return new HostBlock{std::move(bytes)};
}

const HandleSuite HostHandles = {
    .make = [](int32_t size) -> HostHandle {
        // A handle's bytes start as zeros, whereas those of a buffer are left uninitialised.
        return size < 0 ? nullptr : MakeHandle(std::vector<uint8_t>(static_cast<size_t>(size)));
    },
    .dispose = [](HostHandle handle) { Give(handle); },
    .size = [](HostHandle handle) { return static_cast<int32_t>(handle->bytes.size()); },
    .lock = [](HostHandle handle) { return handle->bytes.data(); },
    .unlock = [](HostHandle) {},
};

const BufferSuite HostBuffers = {
    .space = [] { return BufferSpace; },
    .allocate = [](int32_t size, HostBuffer* buffer) -> int16_t {
        if (size < 0) return HostMemoryShort;
        *buffer = new HostBufferBlock{std::make_unique_for_overwrite<uint8_t[]>(static_cast<size_t>(size))};
        ++gInUse;
        return 0;
    },
    .free = [](HostBuffer buffer) { Give(buffer); },
    .lock = [](HostBuffer buffer) { return buffer->bytes.get(); },
    .unlock = [](HostBuffer) {},
};
