#pragma once

#include <atomic>
#include <cstdint>

// Stands between the engine and OpenCL: what the machine's processor offers looks like a GPU, and can be made to fail.
struct OpenCLLayer {
    std::atomic<bool> noPlatform{false};
    std::atomic<bool> noDevice{false};
    std::atomic<uint64_t> memory{0};  // what the device claims to have; 0 for the truth
    std::atomic<int64_t> calls{0};    // of those that can fail
    std::atomic<int64_t> failAt{0};   // the call that fails, counted from 1; 0 for none
    // Calls that fail by their name, such as "clFinish"; with a kernel's name behind a blank only while that kernel is
    // the last that was made.
    std::atomic<const char*> fails{nullptr};
    std::atomic<int64_t> buffers{0};   // alive now
    std::atomic<int64_t> contexts{0};  // alive now
};
