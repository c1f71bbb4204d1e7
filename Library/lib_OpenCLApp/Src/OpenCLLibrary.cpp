/*
 * Finds the machine's OpenCL at run time and gives the engine a table of its functions, along with
 * help for reading statuses and waiting for events. The table is filled once, at the first call of
 * FindOpenCL, and is all or nothing: when the library or one function is missing, there is no
 * table. WaitForEventRelease uses it without a check, so FindOpenCL must have found one.
 */
#include "Library/lib_OpenCLApp/Src/OpenCLLibrary.h"

#include <dlfcn.h>

#include <optional>
#include <thread>

#include "Library/lib_OpenCLApp/Src/GPULog.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

std::optional<OpenCLFunctions> Load() {
    // RTLD_NOW resolves everything here, so a library with gaps fails at this point and not in a
    // later call. It is never closed, as the pointers found are used until the process ends.
    void* library = dlopen("libOpenCL.so.1", RTLD_NOW | RTLD_LOCAL);
    if (!library) return std::nullopt;
    OpenCLFunctions functions;
    bool complete = true;
    const auto find = [&](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
        complete &= function != nullptr;
    };
// FIND(Finish) fills functions.Finish with the address of clFinish, so a member must be named like
// the function without its prefix.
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
    FIND(GetEventInfo);
    FIND(ReleaseEvent);
    FIND(Finish);
#undef FIND
    if (!complete) return std::nullopt;
    return functions;
}

}  // namespace

const OpenCLFunctions* FindOpenCL() {
    // Set up once, even when several threads come first together; a failed search isn't repeated.
    // The table holds plain pointers and needs no destructor, so handles released at the exit of
    // the process still find it.
    static const std::optional<OpenCLFunctions> functions = Load();
    return functions ? &*functions : nullptr;
}

const char* GetOpenCLErrorCodeStr(int status) {
    switch (status) {
// The text is the name itself, as # keeps its argument from being expanded, while the case gets
// the number.
#define NAME(code) \
    case code:     \
        return #code
        NAME(CL_DEVICE_NOT_FOUND);
        NAME(CL_DEVICE_NOT_AVAILABLE);
        NAME(CL_COMPILER_NOT_AVAILABLE);
        NAME(CL_MEM_OBJECT_ALLOCATION_FAILURE);
        NAME(CL_OUT_OF_RESOURCES);
        NAME(CL_OUT_OF_HOST_MEMORY);
        NAME(CL_PROFILING_INFO_NOT_AVAILABLE);
        NAME(CL_MEM_COPY_OVERLAP);
        NAME(CL_IMAGE_FORMAT_MISMATCH);
        NAME(CL_IMAGE_FORMAT_NOT_SUPPORTED);
        NAME(CL_BUILD_PROGRAM_FAILURE);
        NAME(CL_MAP_FAILURE);
        NAME(CL_MISALIGNED_SUB_BUFFER_OFFSET);
        NAME(CL_EXEC_STATUS_ERROR_FOR_EVENTS_IN_WAIT_LIST);
        NAME(CL_INVALID_VALUE);
        NAME(CL_INVALID_DEVICE_TYPE);
        NAME(CL_INVALID_PLATFORM);
        NAME(CL_INVALID_DEVICE);
        NAME(CL_INVALID_CONTEXT);
        NAME(CL_INVALID_QUEUE_PROPERTIES);
        NAME(CL_INVALID_COMMAND_QUEUE);
        NAME(CL_INVALID_HOST_PTR);
        NAME(CL_INVALID_MEM_OBJECT);
        NAME(CL_INVALID_IMAGE_FORMAT_DESCRIPTOR);
        NAME(CL_INVALID_IMAGE_SIZE);
        NAME(CL_INVALID_SAMPLER);
        NAME(CL_INVALID_BINARY);
        NAME(CL_INVALID_BUILD_OPTIONS);
        NAME(CL_INVALID_PROGRAM);
        NAME(CL_INVALID_PROGRAM_EXECUTABLE);
        NAME(CL_INVALID_KERNEL_NAME);
        NAME(CL_INVALID_KERNEL_DEFINITION);
        NAME(CL_INVALID_KERNEL);
        NAME(CL_INVALID_ARG_INDEX);
        NAME(CL_INVALID_ARG_VALUE);
        NAME(CL_INVALID_ARG_SIZE);
        NAME(CL_INVALID_KERNEL_ARGS);
        NAME(CL_INVALID_WORK_DIMENSION);
        NAME(CL_INVALID_WORK_GROUP_SIZE);
        NAME(CL_INVALID_WORK_ITEM_SIZE);
        NAME(CL_INVALID_GLOBAL_OFFSET);
        NAME(CL_INVALID_EVENT_WAIT_LIST);
        NAME(CL_INVALID_EVENT);
        NAME(CL_INVALID_OPERATION);
        NAME(CL_INVALID_GL_OBJECT);
        NAME(CL_INVALID_BUFFER_SIZE);
        NAME(CL_INVALID_MIP_LEVEL);
        NAME(CL_INVALID_GLOBAL_WORK_SIZE);
#undef NAME
        // Success and codes not listed, such as CL_COMPILE_PROGRAM_FAILURE, end here too.
        default:
            return "unknown error code";
    }
}

int CheckOpenCLStatus(int status, const std::string& message) {
    if (status == CL_SUCCESS) return 0;
    FDebugPrintf("OpenCL error: %s %s\n", message.c_str(), GetOpenCLErrorCodeStr(status));
    GPULog("OpenCL error!!!  : %s\n", message.c_str());
    // The same number for every failure, so callers that need the status itself keep it, as
    // WaitForEventRelease does.
    return -200;
}

int WaitForEventRelease(const cl_event* event) {
    // Execution states count down: queued 3, submitted 2, running 1, complete 0. Above 0 the loop
    // yields the processor and asks again.
    for (cl_int progress = CL_SUBMITTED;; std::this_thread::yield()) {
        const int status =
            FindOpenCL()->GetEventInfo(*event, CL_EVENT_COMMAND_EXECUTION_STATUS, sizeof progress, &progress, nullptr);
        if (CheckOpenCLStatus(status, "waitForEventRelease failed") != 0) return status;
        if (progress <= CL_COMPLETE) return progress;  // below it, a command that failed
    }
}
