#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"

#include <dlfcn.h>

#include <cstdarg>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "BuildSettings.h"
#include "Library/lib_Util/Src/FDebug.h"

OpenCLApp openCLApp;
int32_t contex_initialized = 0;

namespace {

enum { NO_PLATFORM = -30, NO_DEVICE = -34, NO_CONTEXT = -200, TOO_LITTLE_MEMORY = -201 };

constexpr uint64_t kLeastMemory = 1'000'000'000;  // a device needs more than that

std::string KernelFolder() {
    Dl_info own;
    std::error_code error;
    if (!dladdr(reinterpret_cast<void*>(&KernelFolder), &own)) return GPU_KERNEL_DIR;
    return std::filesystem::absolute(own.dli_fname, error).replace_filename(GPU_KERNEL_DIR);
}

std::string Format(const char* format, va_list values) {
    va_list again;
    va_copy(again, values);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(static_cast<size_t>(length > 0 ? length : 0), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, values);
    return text;
}

}  // namespace

OpenCLApp::OpenCLApp() : m_sKernelFolder(KernelFolder()) {}

void OpenCLApp::Log(const char* format, ...) const {
    if (m_sGPULogPath.empty()) return;
    va_list values;
    va_start(values, format);
    const std::string text = Format(format, values);
    va_end(values);
    std::string path = m_sGPULogPath;
    FGPUDebugLogPrintf(path.data(), "%s", text.c_str());
}

void CheckOpenCLStatus(int status, const std::string& message) {
    if (status != CL_SUCCESS) openCLApp.Log("OpenCL error!!!  : %s\n", message.c_str());
}

int OpenCLApp::Prepare(int platformId, int deviceId, const std::string& logPath) {
    m_sGPULogPath = logPath;
    int status = m_context ? CL_SUCCESS : SetupCL(platformId, deviceId);
    if (status == CL_SUCCESS && m_deviceInfo.Number(CL_DEVICE_GLOBAL_MEM_SIZE) <= kLeastMemory) {
        status = TOO_LITTLE_MEMORY;
    }
    if (status != CL_SUCCESS) CleanContext();
    return status;
}

void OpenCLApp::CleanContext() {
    m_Programs.clear();
    m_context.reset();
    m_device = nullptr;
    m_platform = nullptr;
    contex_initialized = 0;
}

int OpenCLApp::SetupCL(int platformId, int deviceId) {
    if (!FindOpenCL()) return NO_PLATFORM;
    int status = GetPlatform(platformId);
    if (status != CL_SUCCESS) {
        Log("GetPlatform error : status = %d\n", status);
        return status;
    }
    status = CreateContext();
    if (status != CL_SUCCESS) {
        Log("GetContext error : status = %d\n", status);
        return status;
    }
    status = ChooseDevice(deviceId);
    if (status != CL_SUCCESS) Log("GetDevice error : status = %d\n", status);
    return status;
}

int OpenCLApp::GetPlatform(int platformId) {
    const char* const failed = "clGetPlatformIDs failed";
    cl_uint count = 0;
    int status = FindOpenCL()->GetPlatformIDs(0, nullptr, &count);
    if (status != CL_SUCCESS) {
        CheckOpenCLStatus(status, failed);
        return status;
    }
    Log("GetPlatform : num_platform = %u\n", count);
    std::vector<cl_platform_id> platforms(count);
    if (count > 0) status = FindOpenCL()->GetPlatformIDs(count, platforms.data(), nullptr);
    for (cl_uint i = 0; i < count && status == CL_SUCCESS; ++i) {
        char name[256] = {};
        status = FindOpenCL()->GetPlatformInfo(platforms[i], CL_PLATFORM_NAME, sizeof name - 1, name, nullptr);
        if (status == CL_SUCCESS) Log("platform_name %u = %s\n", i, name);
    }
    if (status != CL_SUCCESS) {
        CheckOpenCLStatus(status, failed);
        return status;
    }
    Log("GetPlatform : platform_id = %d\n", platformId);
    if (platformId < 0 || static_cast<cl_uint>(platformId) >= count) return NO_PLATFORM;
    m_platform = platforms[static_cast<size_t>(platformId)];
    return CL_SUCCESS;
}

int OpenCLApp::CreateContext() {
    const cl_context_properties properties[] = {CL_CONTEXT_PLATFORM,
                                                reinterpret_cast<cl_context_properties>(m_platform), 0};
    int status = CL_SUCCESS;
    cl_context context = FindOpenCL()->CreateContextFromType(properties, CL_DEVICE_TYPE_GPU, nullptr, nullptr, &status);
    // Some answer a failure together with a handle that is none.
    if (status == CL_SUCCESS && context) {
        m_context.reset(context);
        return CL_SUCCESS;
    }
    CheckOpenCLStatus(status, "clCreateContextFromType failed");
    Log("%s : status = %d\n", status == CL_DEVICE_NOT_FOUND ? "CL_DEVICE_NOT_FOUND" : "context==0", status);
    Log("Cannot find GPU Device\n");
    return NO_CONTEXT;
}

int OpenCLApp::ChooseDevice(int deviceId) {
    const char* const failed = "clGetContextInfo(CL_CONTEXT_DEVICES) failed";
    size_t size = 0;
    int status = FindOpenCL()->GetContextInfo(m_context.get(), CL_CONTEXT_DEVICES, 0, nullptr, &size);
    std::vector<cl_device_id> devices(size / sizeof(cl_device_id));
    if (status == CL_SUCCESS) {
        status = FindOpenCL()->GetContextInfo(m_context.get(), CL_CONTEXT_DEVICES, size, devices.data(), nullptr);
    }
    if (status != CL_SUCCESS) {
        CheckOpenCLStatus(status, failed);
        return status;
    }
    Log("devices.size = %zu\n", devices.size());
    Log("device_id = %d\n", deviceId);
    if (deviceId < 0 || static_cast<size_t>(deviceId) >= devices.size()) return NO_DEVICE;
    m_device = devices[static_cast<size_t>(deviceId)];
    m_deviceInfo = {};
    m_deviceInfo.SetDeviceInfo(m_device);  // what it didn't say stays unknown; without memory it isn't used
    Log("name = %s\n", m_deviceInfo.Text(CL_DEVICE_NAME).c_str());
    Log("vendorName = %s\n", m_deviceInfo.Text(CL_DEVICE_VENDOR).c_str());
    return CL_SUCCESS;
}

cl_program OpenCLApp::GetProgram(const std::string& name) {
    if (const auto built = m_Programs.find(name); built != m_Programs.end()) return built->second.get();
    KernelFile file;
    file.m_sourceFileName = m_sKernelFolder + "/" + name;
    if (const int status = file.LoadSourceFile(); status != 0) {
        Log("cannot open source file: %s : %s\n", name.c_str(), file.m_sourceFileName.c_str());
        throw GPUFailure{status};
    }
    GPUProgram program;
    if (const int status = CreateProgramWithSource(program, file); status != CL_SUCCESS) throw GPUFailure{status};
    return (m_Programs[name] = std::move(program)).get();
}

int OpenCLApp::LoadSourceProgam(const std::string& path, GPUProgram& program) {
    KernelFile file;
    file.m_sourceFileName = path;
    const int status = file.LoadSourceFile_NoDecode();
    return status == 0 ? CreateProgramWithSource(program, file) : status;
}

int OpenCLApp::CreateProgramWithSource(GPUProgram& program, const KernelFile& file) {
    const char* source = file.m_source.data();
    const size_t length = file.m_source.size();
    int status = CL_SUCCESS;
    program.reset(FindOpenCL()->CreateProgramWithSource(m_context.get(), 1, &source, &length, &status));
    return program ? Build(program, "source") : status;
}

int OpenCLApp::CreateProgramWithBinary(GPUProgram& program, const KernelFile& file) {
    std::vector<cl_device_id> devices;
    std::vector<size_t> lengths;
    std::vector<const unsigned char*> binaries;
    for (const KernelFile::Binary& binary : file.m_Binaries) {
        devices.push_back(binary.device);
        lengths.push_back(binary.code.size());
        binaries.push_back(binary.code.data());
    }
    int status = CL_SUCCESS;
    program.reset(FindOpenCL()->CreateProgramWithBinary(m_context.get(), static_cast<cl_uint>(devices.size()),
                                                        devices.data(), lengths.data(), binaries.data(), nullptr,
                                                        &status));
    return program ? Build(program, "binary") : status;
}

int OpenCLApp::Build(GPUProgram& program, const char* from) {
    const int status = FindOpenCL()->BuildProgram(program.get(), 0, nullptr, nullptr, nullptr, nullptr);
    if (status == CL_SUCCESS) return status;
    FDebugPrintf("Cannot build opencl program with %s. Fail after building program.\n", from);
    size_t size = 0;
    FindOpenCL()->GetProgramBuildInfo(program.get(), m_device, CL_PROGRAM_BUILD_LOG, 0, nullptr, &size);
    std::string log(size, '\0');
    FindOpenCL()->GetProgramBuildInfo(program.get(), m_device, CL_PROGRAM_BUILD_LOG, size, log.data(), nullptr);
    Log("Program build error: %s\n", log.c_str());
    program.reset();
    return status;
}
