/*
 * Puts a layer between the OpenCL loader and the implementation beneath it. clInitLayer copies the
 * table of functions it is given and replaces some entries with wrappers. These look at the shared
 * openCLLayer to decide whether to fail or to bend an answer, and otherwise pass the call on
 * through `under`. The same object counts the calls that can fail, and the buffers and contexts
 * alive.
 */
#include "tests/kit/OpenCLLayer/OpenCLLayer.h"

#include <string>

#define CL_TARGET_OPENCL_VERSION 120
#include <CL/cl_icd.h>
#pragma GCC visibility push(default)
#include <CL/cl_layer.h>
#pragma GCC visibility pop

// Exported with C linkage, so that the object can be looked up by its plain name from outside the
// library.
extern "C" __attribute__((visibility("default"))) OpenCLLayer openCLLayer;
OpenCLLayer openCLLayer;

static cl_icd_dispatch own;
static const cl_icd_dispatch* under;

static std::string lastKernel;

// One string for each member pointer it is used with, since such a pointer carries no name at run
// time. clInitLayer fills them in.
template <auto member>
static const char* nameOf = "";

template <auto member>
static bool MustFail() {
    // Read once, so that the check for null and the comparisons see the same pointer even if
    // another thread changes it.
    const char* const fails = openCLLayer.fails;
    const std::string name = nameOf<member>;
    // Compares text, not addresses. After a kernel "Blur" was asked for, "clFinish Blur" and
    // "clFinish" both match clFinish; once another kernel is asked for, just the latter does.
    return fails && (fails == name || fails == name + " " + lastKernel);
}

// Puts a function in front of one that returns a status. One that only asks isn't counted.
template <auto member, class... Args>
static cl_int CL_API_CALL Asks(Args... args) {
    return MustFail<member>() ? CL_OUT_OF_RESOURCES : (under->*member)(args...);
}
template <auto member, class... Args>
static cl_int CL_API_CALL Returns(Args... args) {
    // The count goes up before the comparison, so failAt = 3 refuses the third call and the fourth
    // goes through again. A refused call doesn't reach the implementation.
    return ++openCLLayer.calls == openCLLayer.failAt ? CL_OUT_OF_RESOURCES : Asks<member>(args...);
}
// And one that returns an object, with the status behind its last argument.
template <auto member, class Result, class... Args>
static Result CL_API_CALL Creates(Args... args, cl_int* status) {
    // Advances the same count as Returns, so failAt numbers both kinds of calls in one sequence.
    if (++openCLLayer.calls != openCLLayer.failAt && !MustFail<member>()) return (under->*member)(args..., status);
    if (status) *status = CL_OUT_OF_HOST_MEMORY;
    return nullptr;
}

static cl_kernel CL_API_CALL CreateKernel(cl_program program, const char* name, cl_int* status) {
    // Noted before the attempt, so that a failure asked for with this kernel's name already
    // strikes its own creation.
    lastKernel = name;
    // The argument types are spelled out because a parameter pack that isn't last can't be
    // deduced.
    return Creates<&cl_icd_dispatch::clCreateKernel, cl_kernel, cl_program, const char*>(program, name, status);
}

static cl_int CL_API_CALL GetPlatformIDs(cl_uint size, cl_platform_id* platforms, cl_uint* count) {
    const cl_int status = Asks<&cl_icd_dispatch::clGetPlatformIDs>(size, platforms, count);
    // The call still succeeds; a machine without platforms shows in the count alone.
    if (openCLLayer.noPlatform && count) *count = 0;
    return status;
}

static cl_mem CL_API_CALL CreateBuffer(cl_context context, cl_mem_flags flags, size_t size, void* host,
                                       cl_int* status) {
    const cl_mem buffer = Creates<&cl_icd_dispatch::clCreateBuffer, cl_mem, cl_context, cl_mem_flags, size_t, void*>(
        context, flags, size, host, status);
    // A refused or failed creation gives null and isn't counted.
    if (buffer) ++openCLLayer.buffers;
    return buffer;
}

static cl_int CL_API_CALL ReleaseMemObject(cl_mem buffer) {
    // Takes a release for the end of a buffer, which is right as long as nobody retains one.
    --openCLLayer.buffers;
    return under->clReleaseMemObject(buffer);
}

static cl_context CL_API_CALL CreateContextFromType(const cl_context_properties* properties, cl_device_type type,
                                                    void(CL_CALLBACK* notify)(const char*, const void*, size_t, void*),
                                                    void* data, cl_int* status) {
    if (openCLLayer.noDevice) {
        *status = CL_DEVICE_NOT_FOUND;
        // The handle isn't null although the call failed, so a caller has to go by the status. No
        // context is counted for it.
        return reinterpret_cast<cl_context>(&openCLLayer);  // as some do
    }
    // Whoever asks for a GPU gets the processor's device; other types pass unchanged.
    if (type == CL_DEVICE_TYPE_GPU) type = CL_DEVICE_TYPE_CPU;
    const cl_context context = under->clCreateContextFromType(properties, type, notify, data, status);
    if (*status == CL_SUCCESS) ++openCLLayer.contexts;
    return context;
}

static cl_int CL_API_CALL ReleaseContext(cl_context context) {
    --openCLLayer.contexts;
    return under->clReleaseContext(context);
}

static cl_int CL_API_CALL GetDeviceInfo(cl_device_id device, cl_device_info question, size_t size, void* answer,
                                        size_t* needed) {
    const cl_int status = under->clGetDeviceInfo(device, question, size, answer, needed);
    // The real answer is fetched first and then overwritten, so the status is still that of the
    // implementation.
    if (question == CL_DEVICE_GLOBAL_MEM_SIZE && openCLLayer.memory != 0) {
        *static_cast<cl_ulong*>(answer) = openCLLayer.memory;
    }
    return status;
}

CL_API_ENTRY cl_int CL_API_CALL clGetLayerInfo(cl_layer_info question, size_t, void* answer, size_t*) {
    if (question == CL_LAYER_API_VERSION) *static_cast<cl_layer_api_version*>(answer) = CL_LAYER_API_VERSION_100;
    return CL_SUCCESS;
}

CL_API_ENTRY cl_int CL_API_CALL clInitLayer(cl_uint, const cl_icd_dispatch* target, cl_uint* count,
                                            const cl_icd_dispatch** dispatch) {
    // The wrappers call through this pointer, so it must be set before the table is handed out.
    under = target;
    // Starting from a full copy, functions that aren't replaced below go straight to the
    // implementation.
    own = *target;
    own.clCreateContextFromType = CreateContextFromType;
    own.clReleaseContext = ReleaseContext;
    own.clGetDeviceInfo = GetDeviceInfo;
    own.clCreateBuffer = CreateBuffer;
    own.clReleaseMemObject = ReleaseMemObject;
    own.clCreateKernel = CreateKernel;
    own.clGetPlatformIDs = GetPlatformIDs;
    own.clCreateCommandQueue = Creates<&cl_icd_dispatch::clCreateCommandQueue, cl_command_queue, cl_context,
                                       cl_device_id, cl_command_queue_properties>;
    own.clGetPlatformInfo = Asks<&cl_icd_dispatch::clGetPlatformInfo>;
    own.clGetContextInfo = Asks<&cl_icd_dispatch::clGetContextInfo>;
    own.clBuildProgram = Returns<&cl_icd_dispatch::clBuildProgram>;
    own.clSetKernelArg = Returns<&cl_icd_dispatch::clSetKernelArg>;
    own.clEnqueueNDRangeKernel = Returns<&cl_icd_dispatch::clEnqueueNDRangeKernel>;
    own.clEnqueueReadBufferRect = Returns<&cl_icd_dispatch::clEnqueueReadBufferRect>;
    own.clEnqueueWriteBufferRect = Returns<&cl_icd_dispatch::clEnqueueWriteBufferRect>;
    own.clFinish = Returns<&cl_icd_dispatch::clFinish>;
// Makes the text from the member itself, so the name to fail by is spelled like the OpenCL
// function.
#define NAME(function) nameOf<& cl_icd_dispatch::function> = #function
    NAME(clCreateBuffer);
    NAME(clCreateKernel);
    NAME(clGetPlatformIDs);
    NAME(clCreateCommandQueue);
    NAME(clGetPlatformInfo);
    NAME(clGetContextInfo);
    NAME(clSetKernelArg);
    NAME(clEnqueueNDRangeKernel);
    NAME(clEnqueueReadBufferRect);
    NAME(clFinish);
#undef NAME
    *count = sizeof own / sizeof(void*);
    *dispatch = &own;
    return CL_SUCCESS;
}
