#pragma once

#define CL_TARGET_OPENCL_VERSION 120
#include <CL/cl.h>

#include <memory>
#include <string>

// The functions of the machine's OpenCL that the engine calls. It is looked for at run time: an engine loads and works
// without any.
struct OpenCLFunctions {
#define OPENCL_FUNCTION(name) decltype(&cl##name) name = nullptr
    OPENCL_FUNCTION(GetPlatformIDs);
    OPENCL_FUNCTION(GetPlatformInfo);
    OPENCL_FUNCTION(GetDeviceInfo);
    OPENCL_FUNCTION(CreateContextFromType);
    OPENCL_FUNCTION(GetContextInfo);
    OPENCL_FUNCTION(ReleaseContext);
    OPENCL_FUNCTION(CreateCommandQueue);
    OPENCL_FUNCTION(ReleaseCommandQueue);
    OPENCL_FUNCTION(CreateProgramWithSource);
    OPENCL_FUNCTION(CreateProgramWithBinary);
    OPENCL_FUNCTION(BuildProgram);
    OPENCL_FUNCTION(GetProgramInfo);
    OPENCL_FUNCTION(GetProgramBuildInfo);
    OPENCL_FUNCTION(ReleaseProgram);
    OPENCL_FUNCTION(CreateKernel);
    OPENCL_FUNCTION(SetKernelArg);
    OPENCL_FUNCTION(ReleaseKernel);
    OPENCL_FUNCTION(CreateBuffer);
    OPENCL_FUNCTION(ReleaseMemObject);
    OPENCL_FUNCTION(EnqueueNDRangeKernel);
    OPENCL_FUNCTION(EnqueueReadBufferRect);
    OPENCL_FUNCTION(EnqueueWriteBufferRect);
    OPENCL_FUNCTION(GetEventInfo);
    OPENCL_FUNCTION(ReleaseEvent);
    OPENCL_FUNCTION(Finish);
#undef OPENCL_FUNCTION
};

// Null on a machine without OpenCL.
const OpenCLFunctions* FindOpenCL();

// The standard's name for a status, or "unknown error code".
const char* GetOpenCLErrorCodeStr(int status);
// Answers 0 for success. Any other status is told to the GPU log, and answered with -200.
int CheckOpenCLStatus(int status, const std::string& message);
// Waits until what the event stands for is done, and leaves the event to its owner. A negative status when it failed.
int WaitForEventRelease(const cl_event* event);

// Owns what OpenCL counts references of. There is none without OpenCL, so its functions are there.
template <auto function>
struct ReleaseOpenCL {
    template <class T>
    void operator()(T* object) const {
        (FindOpenCL()->*function)(object);
    }
};
template <class Handle, auto function>
using OpenCLOwner = std::unique_ptr<std::remove_pointer_t<Handle>, ReleaseOpenCL<function>>;

using GPUContext = OpenCLOwner<cl_context, &OpenCLFunctions::ReleaseContext>;
using GPUQueue = OpenCLOwner<cl_command_queue, &OpenCLFunctions::ReleaseCommandQueue>;
using GPUProgram = OpenCLOwner<cl_program, &OpenCLFunctions::ReleaseProgram>;
using GPUKernel = OpenCLOwner<cl_kernel, &OpenCLFunctions::ReleaseKernel>;
using GPUMemory = OpenCLOwner<cl_mem, &OpenCLFunctions::ReleaseMemObject>;
