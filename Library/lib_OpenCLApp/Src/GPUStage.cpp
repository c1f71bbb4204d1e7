/*
 * Binds a command queue and a program to one stage and wraps the OpenCL calls that the stage
 * makes. A status that is not success is logged in the words of that stage and then thrown as
 * GPUFailure, so code behind a call can rely on its success. Transfers block and a started kernel
 * is waited for, which keeps the steps in the order of the calls.
 */
#include "Library/lib_OpenCLApp/Src/GPUStage.h"

static void LogNoQueue(const std::string& program, int status) {
    if (program.starts_with("PNK3")) {
        CheckOpenCLStatus(status, "clCreateCommandQueue failed");
    } else {
        // PNK2B has to be told apart by its full prefix; other names that begin with PNK2 get the
        // last wording.
        const char* const stage = program.starts_with("PNK1")    ? "ERROR : Banana"
                                  : program.starts_with("PNK2B") ? "Melon ERROR :"
                                                                 : "cherry ERROR :";
        GPULog("%s clCreateCommandQueue failed: %d\n", stage, status);
    }
}

static void LogLoaded(const std::string& program, const std::string& path) {
    if (program.starts_with("PNK3")) {
        GPULog("Orange loaded file: %s : %s\n", program.c_str(), path.c_str());
    } else if (!program.starts_with("PNK2B")) {
        // Programs of PNK2B log nothing here.
        GPULog("In Vesko-%s, loaded file : \n", program.starts_with("PNK1") ? "banana" : "cherry");
    }
}

GPUStage::GPUStage(OpenCLApp& app, const char* program) : m_App(app), m_pProgramName(program) {
    int status = CL_SUCCESS;
    // With no properties set, the queue runs its commands in order.
    m_Queue.reset(FindOpenCL()->CreateCommandQueue(app.GetContext(), app.GetDevice(), 0, &status));
    if (!m_Queue) {
        LogNoQueue(program, status);
        throw GPUFailure{status};
    }
    const std::string path = app.GetKernelPath(program);
    status = app.GetProgram(program, m_Program);
    if (status == KernelFile::NOT_READABLE) {
        GPULog("cannot open source file: %s : %s\n", program, path.c_str());
    } else {
        LogLoaded(program, path);  // whether or not it could be built
    }
    // Catches both a file that could not be read and a program that could not be built; each has
    // left its line in the log by now.
    if (status != 0) throw GPUFailure{status};
}

// Logs before it throws, because the exception carries the status alone and not the kernel or the
// buffer.
void GPUStage::Check(int status, const char* kernel, GPUStep::Call call, const char* buffer) const {
    if (status == CL_SUCCESS) return;
    LogFailure({m_pProgramName, kernel, call, buffer, m_Level}, status);
    throw GPUFailure{status};
}

// Has its own wording, as a download belongs to no kernel; the level appears if one is set.
void GPUStage::CheckDownload(int status, const char* what) const {
    if (status == CL_SUCCESS) return;
    if (m_Level) {
        GPULog("ERROR : [%d] %s: status=%d\n", *m_Level, what, status);
    } else {
        GPULog("ERROR : %s: status=%d\n", what, status);
    }
    throw GPUFailure{status};
}

// The contents are undefined until something is written to the buffer.
GPUBuffer GPUStage::Create(const char* kernel, const char* name, size_t bytes) const {
    int status = CL_SUCCESS;
    GPUMemory memory(FindOpenCL()->CreateBuffer(m_App.GetContext(), CL_MEM_READ_WRITE, bytes, nullptr, &status));
    if (!memory) CheckBuffer(status, kernel, name);
    return {std::move(memory), bytes};
}

GPUBuffer GPUStage::Create(const char* kernel, const char* name, const void* data, size_t bytes) const {
    GPUBuffer buffer = Create(kernel, name, bytes);
    // Sends the data as one line: 24 bytes make the rectangle {24, 1, 1}. The cast is needed
    // because Move has one pointer for both directions, and a write just reads from it. As the
    // transfer blocks, `data` may go away afterwards.
    CheckBuffer(Move(buffer, bytes, {}, const_cast<void*>(data), bytes, {bytes, 1, 1}, true), kernel, name);
    return buffer;
}

// OpenCL refuses what reaches beyond the buffer.
int GPUStage::Move(const GPUBuffer& buffer, size_t bufferLine, const Extent& place, void* memory, size_t line,
                   const Extent& size, bool toDevice) const {
    const OpenCLFunctions& cl = *FindOpenCL();
    constexpr Extent kStart = {};
    // The first number of a place or size counts bytes, the second lines. With lines of 1200
    // bytes, the place {12, 2, 0} starts at byte 2 * 1200 + 12 = 2412. In memory the rectangle
    // starts at the pointer itself.
    return toDevice
               ? cl.EnqueueWriteBufferRect(m_Queue.get(), buffer.memory.get(), CL_TRUE, place.data(), kStart.data(),
                                           size.data(), bufferLine, 0, line, 0, memory, 0, nullptr, nullptr)
               : cl.EnqueueReadBufferRect(m_Queue.get(), buffer.memory.get(), CL_TRUE, place.data(), kStart.data(),
                                          size.data(), bufferLine, 0, line, 0, memory, 0, nullptr, nullptr);
}

GPUKernel GPUStage::CreateKernel(const char* name) const {
    int status = CL_SUCCESS;
    GPUKernel kernel(FindOpenCL()->CreateKernel(m_Program, name, &status));
    if (!kernel) Check(status, name, GPUStep::CreateKernel);
    return kernel;
}

void GPUStage::Enqueue(cl_kernel object, const char* kernel, const FSize& size) const {
    // Dimension 0 runs over columns and dimension 1 over rows, which the kernels' indices have to
    // follow.
    const size_t range[2] = {static_cast<size_t>(size.GetCols()), static_cast<size_t>(size.GetRows())};
    Check(FindOpenCL()->EnqueueNDRangeKernel(m_Queue.get(), object, 2, nullptr, range, nullptr, 0, nullptr, nullptr),
          kernel, GPUStep::Enqueue);
    // Waits here so that a failure during the run is logged under this kernel, and its results are
    // there for whatever comes next.
    Check(FindOpenCL()->Finish(m_Queue.get()), kernel, GPUStep::Finish);
}
