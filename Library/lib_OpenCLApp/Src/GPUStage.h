#pragma once

#include <array>
#include <optional>
#include <string>

#include "Library/lib_OpenCLApp/Src/FailureTexts.h"
#include "Library/lib_OpenCLApp/Src/GPULog.h"
#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"
#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Memory of the device.
struct GPUBuffer {
    GPUMemory memory;
    size_t bytes = 0;
};

// Stands for a buffer that a kernel does without.
struct GPUNoBuffer {};

// The vector types of kernels: float4, float8, float16, int2, int4.
template <size_t n>
using GPUFloats = std::array<float, n>;
template <size_t n>
using GPUInts = std::array<int32_t, n>;

template <class Color>
GPUFloats<4> GPUColor(const Color& c) {
    return {static_cast<float>(c.r), static_cast<float>(c.g), static_cast<float>(c.b), 0};
}

// Does a part of a stage. When it fails, the log gets this line, too; a %d in it is the status.
template <class Part>
auto OrLog(const char* line, const Part& part) {
    try {
        return part();
    } catch (const GPUFailure& failure) {
        GPULog(line, failure.status);
        throw;
    }
}

// What a stage does on the device: it owns the queue, and runs the kernels of a program one after the other. All calls
// wait until the device is done. A failure writes to the GPU log what failed, and throws GPUFailure; whoever holds
// buffers loses them then.
class GPUStage {
public:
    GPUStage(OpenCLApp& app, const char* program);

    // Which of several passes over a picture it is that the log tells of from now on.
    void SetLevel(std::optional<int> level) { m_Level = level; }

    // New memory, its content undefined or a copy. `name` and `kernel`, for which it is, go to the log.
    GPUBuffer Create(const char* kernel, const char* name, size_t bytes) const;
    GPUBuffer Create(const char* kernel, const char* name, const void* data, size_t bytes) const;
    template <class Pixel>
    GPUBuffer Create(const char* kernel, const char* name, const FSize& size) const {  // for a picture
        return Create(kernel, name,
                      sizeof(Pixel) * static_cast<size_t>(size.GetCols()) * static_cast<size_t>(size.GetRows()));
    }
    template <class Pixel>
    GPUBuffer Create(const char* kernel, const char* name, const FPixmapTemplate<Pixel>& image) const {
        GPUBuffer buffer = Create<Pixel>(kernel, name, FSize(image.GetCols(), image.GetRows()));
        CheckBuffer(Move(buffer, image.GetCols(), {}, image, true), kernel, name);
        return buffer;
    }

    // Both pictures have the same size. `what` goes to the log.
    template <class Pixel>
    void Download(const GPUBuffer& from, const FPixmapTemplate<Pixel>& to, const char* what = "Get output") const {
        DownloadPart(from, to.GetCols(), {}, to, what);
    }
    // As much as `to` holds, from that place on, of a picture with so many columns.
    template <class Pixel>
    void DownloadPart(const GPUBuffer& from, int cols, const FPoint& place, const FPixmapTemplate<Pixel>& to,
                      const char* what) const {
        CheckDownload(Move(from, cols, place, to, false), what);
    }

    // Runs a kernel for each pixel of a picture of that size. An argument is a GPUBuffer, a float, an int32_t, a
    // uint32_t, a bool, which the kernel gets as a uchar, or a GPUFloats or GPUInts.
    template <class... Args>
    void Run(const char* kernel, const FSize& size, const Args&... args) const {
        const GPUKernel object = CreateKernel(kernel);
        cl_uint index = 0;
        int status = CL_SUCCESS;
        (..., (status |= SetArgument(object.get(), index++, args)));
        Check(status, kernel, GPUStep::SetArguments);
        Enqueue(object.get(), kernel, size);
    }

private:
    static int Set(cl_kernel kernel, cl_uint index, size_t size, const void* value) {
        return FindOpenCL()->SetKernelArg(kernel, index, size, value);
    }
    static int SetArgument(cl_kernel kernel, cl_uint index, const GPUBuffer& buffer) {
        const cl_mem memory = buffer.memory.get();
        return Set(kernel, index, sizeof(cl_mem), &memory);
    }
    static int SetArgument(cl_kernel kernel, cl_uint index, const GPUNoBuffer&) {
        return Set(kernel, index, sizeof(cl_mem), nullptr);
    }
    static int SetArgument(cl_kernel kernel, cl_uint index, bool value) { return Set(kernel, index, 1, &value); }
    static int SetArgument(cl_kernel kernel, cl_uint index, float value) { return Set(kernel, index, 4, &value); }
    static int SetArgument(cl_kernel kernel, cl_uint index, int32_t value) { return Set(kernel, index, 4, &value); }
    static int SetArgument(cl_kernel kernel, cl_uint index, uint32_t value) { return Set(kernel, index, 4, &value); }
    template <class T, size_t n>
    static int SetArgument(cl_kernel kernel, cl_uint index, const std::array<T, n>& vector) {
        return Set(kernel, index, sizeof vector, vector.data());
    }
    template <class T>
    static int SetArgument(cl_kernel, cl_uint, const T&) = delete;  // a double, say

    // Bytes, rows and a 1.
    using Extent = std::array<size_t, 3>;
    // On the device rows have no padding.
    template <class Pixel>
    int Move(const GPUBuffer& buffer, int cols, const FPoint& place, const FPixmapTemplate<Pixel>& image,
             bool toDevice) const {
        auto bytes = [](int count) { return sizeof(Pixel) * static_cast<size_t>(count); };
        return Move(buffer, bytes(cols), {bytes(place.GetX()), static_cast<size_t>(place.GetY()), 0}, image.GetBuffer(),
                    static_cast<size_t>(image.GetBytesPerLine()),
                    {bytes(image.GetCols()), static_cast<size_t>(image.GetRows()), 1}, toDevice);
    }
    int Move(const GPUBuffer& buffer, size_t bufferLine, const Extent& place, void* memory, size_t line,
             const Extent& size, bool toDevice) const;

    GPUKernel CreateKernel(const char* name) const;
    void Enqueue(cl_kernel object, const char* kernel, const FSize& size) const;
    void Check(int status, const char* kernel, GPUStep::Call call, const char* buffer = "") const;
    void CheckBuffer(int status, const char* kernel, const char* name) const {
        Check(status, kernel, GPUStep::CreateBuffer, name);
    }
    void CheckDownload(int status, const char* what) const;

    OpenCLApp& m_App;
    const char* m_pProgramName;
    std::optional<int> m_Level;
    GPUQueue m_Queue;
    cl_program m_Program = nullptr;
};
