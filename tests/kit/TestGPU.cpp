#include "tests/kit/TestGPU.h"

#include <dlfcn.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

// The OpenCL of the processor keeps its compiler's memory to the end.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
    return "leak:libpocl\nleak:libLLVM\nleak:libclang\n";
}

OpenCLLayer& PretendGPU() {
    static OpenCLLayer& layer = []() -> OpenCLLayer& {
        setenv("OPENCL_LAYERS", OPENCL_LAYER, 1);
        // What this OpenCL has compiled goes to a folder for each part of a test program: two that fill one at the same
        // time end each other.
        const char* part = getenv("GTEST_SHARD_INDEX");
        const std::string cache = std::string(OPENCL_CACHE "/") + program_invocation_short_name + (part ? part : "");
        std::filesystem::create_directories(cache);
        setenv("POCL_CACHE_DIR", cache.c_str(), 1);
        // Kernels are compiled once, not anew for every size of picture.
        setenv("POCL_WORK_GROUP_SPECIALIZATION", "0", 1);
        void* library = dlopen(OPENCL_LAYER, RTLD_NOW | RTLD_LOCAL);
        if (!library || !FindOpenCL()) throw std::runtime_error("this machine has no OpenCL");
        // The first call may not be made by two threads.
        FindOpenCL()->GetPlatformIDs(0, nullptr, nullptr);
        return *static_cast<OpenCLLayer*>(dlsym(library, "openCLLayer"));
    }();
    return layer;
}

OpenCLApp& TestGPU() {
    PretendGPU();
    openCLApp.SetKernelFolder(GPU_PROGRAMS);
    if (openCLApp.Prepare(0, 0, {}) != 0) throw std::runtime_error("the GPU cannot be used");
    return openCLApp;
}
