#include "Library/lib_OpenCLApp/Src/OpenCLLibrary.h"

#include <dlfcn.h>

#include <optional>

namespace {

std::optional<OpenCLFunctions> Load() {
    void* library = dlopen("libOpenCL.so.1", RTLD_NOW | RTLD_LOCAL);
    if (!library) return std::nullopt;
    OpenCLFunctions functions;
    bool complete = true;
    const auto find = [&](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
        complete &= function != nullptr;
    };
#define FIND(name) find(functions.name, "cl" #name)
    FIND(GetPlatformIDs);
    FIND(GetPlatformInfo);
    FIND(GetDeviceInfo);
    FIND(CreateContextFromType);
    FIND(GetContextInfo);
    FIND(ReleaseContext);
    FIND(CreateCommandQueue);
    FIND(ReleaseCommandQueue);
    FIND(CreateProgramWithSource);
    FIND(CreateProgramWithBinary);
    FIND(BuildProgram);
    FIND(GetProgramInfo);
    FIND(GetProgramBuildInfo);
    FIND(ReleaseProgram);
    FIND(CreateKernel);
    FIND(SetKernelArg);
    FIND(ReleaseKernel);
    FIND(CreateBuffer);
    FIND(ReleaseMemObject);
    FIND(EnqueueNDRangeKernel);
    FIND(EnqueueReadBufferRect);
    FIND(EnqueueWriteBufferRect);
    FIND(Finish);
#undef FIND
    if (!complete) return std::nullopt;
    return functions;
}

}  // namespace

const OpenCLFunctions* FindOpenCL() {
    static const std::optional<OpenCLFunctions> functions = Load();
    return functions ? &*functions : nullptr;
}
