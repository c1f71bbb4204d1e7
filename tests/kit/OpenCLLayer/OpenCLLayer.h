#pragma once

#include <atomic>
#include <cstdint>

// Stands between the engine and OpenCL: what the machine's processor offers looks like a GPU, and can be made to fail.
struct OpenCLLayer {
    std::atomic<bool> noDevice{false};
    std::atomic<uint64_t> memory{0};   // what the device claims to have; 0 for the truth
    std::atomic<int64_t> calls{0};     // of those that can fail
    std::atomic<int64_t> failAt{0};    // the call that fails, counted from 1; 0 for none
    std::atomic<int64_t> buffers{0};   // alive now
    std::atomic<int64_t> contexts{0};  // alive now
};
