#include "Library/lib_OpenCLApp/Src/GPUStage.h"

GPUStage::GPUStage(OpenCLApp& app, const char* program, const char* marker) : m_App(app) {
    int status = CL_SUCCESS;
    m_Queue.reset(FindOpenCL()->CreateCommandQueue(app.GetContext(), app.GetDevice(), 0, &status));
    if (!m_Queue) {
        app.Log("%s ERROR : clCreateCommandQueue failed: %d\n", marker, status);
        throw GPUFailure{status};
    }
    m_Program = app.GetProgram(program);
}

void GPUStage::Check(int status, const char* kernel, const char* call) const {
    if (status == CL_SUCCESS) return;
    m_App.Log("ERROR : %s: %s \n", kernel, call);
    m_App.Log("ERROR : %s: status=%d\n", kernel, status);
    throw GPUFailure{status};
}

GPUBuffer GPUStage::Create(const char* kernel, const char* name, size_t bytes) const {
    int status = CL_SUCCESS;
    GPUMemory memory(FindOpenCL()->CreateBuffer(m_App.GetContext(), CL_MEM_READ_WRITE, bytes, nullptr, &status));
    if (!memory) Check(status, kernel, ("CreateBuffer for " + std::string(name)).c_str());
    return {std::move(memory), bytes};
}

GPUBuffer GPUStage::Create(const char* kernel, const char* name, const void* data, size_t bytes) const {
    GPUBuffer buffer = Create(kernel, name, bytes);
    Move(buffer, bytes, {}, const_cast<void*>(data), bytes, {bytes, 1, 1}, true);
    return buffer;
}

void GPUStage::Move(const GPUBuffer& buffer, size_t bufferLine, const Extent& place, void* memory, size_t line,
                    const Extent& size, bool toDevice) const {
    const OpenCLFunctions& cl = *FindOpenCL();
    constexpr Extent kStart = {};
    // OpenCL refuses what reaches beyond the buffer.
    if (toDevice) {
        Check(cl.EnqueueWriteBufferRect(m_Queue.get(), buffer.memory.get(), CL_TRUE, place.data(), kStart.data(),
                                        size.data(), bufferLine, 0, line, 0, memory, 0, nullptr, nullptr),
              "host", "clEnqueueWriteBufferRect");
    } else {
        Check(cl.EnqueueReadBufferRect(m_Queue.get(), buffer.memory.get(), CL_TRUE, place.data(), kStart.data(),
                                       size.data(), bufferLine, 0, line, 0, memory, 0, nullptr, nullptr),
              "host", "clEnqueueReadBufferRect");
    }
}

GPUKernel GPUStage::CreateKernel(const char* name) const {
    int status = CL_SUCCESS;
    GPUKernel kernel(FindOpenCL()->CreateKernel(m_Program, name, &status));
    if (!kernel) Check(status, name, "CreateKernel");
    return kernel;
}

void GPUStage::Enqueue(cl_kernel object, const char* kernel, const FSize& size) const {
    const size_t range[2] = {static_cast<size_t>(size.GetCols()), static_cast<size_t>(size.GetRows())};
    Check(FindOpenCL()->EnqueueNDRangeKernel(m_Queue.get(), object, 2, nullptr, range, nullptr, 0, nullptr, nullptr),
          kernel, "clEnqueueNDRangeKernel");
    Check(FindOpenCL()->Finish(m_Queue.get()), kernel, "clFinish");
}
