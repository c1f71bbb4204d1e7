/*
 * Sets up one GPU in three steps, platform, context and device, and keeps the programs built for
 * it. Each step needs what the one before stored, and the first failure ends the setup; Prepare
 * then clears whatever was reached. GetProgram reads, deciphers and builds a program when it is
 * first asked for, and keeps it by name until the context goes. Programs can be made only after a
 * successful Prepare, since they need its context and device.
 */
#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"

#include <vector>

#include "BuildSettings.h"
#include "Library/lib_FileIO/Src/OwnFolder.h"
#include "Library/lib_OpenCLApp/Src/GPULog.h"
#include "Library/lib_Util/Src/FDebug.h"

OpenCLApp openCLApp;
int32_t contex_initialized = 0;

namespace {

// All negative, like OpenCL's own error codes, so that one int can carry either and 0 is left for
// success.
enum { NO_PLATFORM = -30, NO_DEVICE = -34, NO_CONTEXT = -200, TOO_LITTLE_MEMORY = -201 };

constexpr uint64_t kLeastMemory = 1'000'000'000;  // a device needs more than that

}  // namespace

std::string OpenCLApp::GetKernelPath(const std::string& program) const {
    return (m_sKernelFolder.empty() ? OwnFolder() + GPU_KERNEL_DIR : m_sKernelFolder) + "/" + program;
}

int OpenCLApp::Prepare(int platformId, int deviceId, const std::string& logPath) {
    // Comes first, so that messages of the setup already go to this log.
    SetGPULogPath(logPath);
    // With a context at hand the two numbers are not looked at; another device needs CleanContext
    // first.
    int status = m_context ? CL_SUCCESS : SetupCL(platformId, deviceId);
    // Also asked of a device that was ready before. Exactly 1,000,000,000 bytes is still too
    // little.
    if (status == CL_SUCCESS && m_deviceInfo.Number(CL_DEVICE_GLOBAL_MEM_SIZE) <= kLeastMemory) {
        status = TOO_LITTLE_MEMORY;
    }
    if (status != CL_SUCCESS) CleanContext();
    return status;
}

void OpenCLApp::CleanContext() {
    // Programs go while their context is there. The destructor keeps the same order, since
    // m_Programs is declared after m_context.
    m_Programs.clear();
    m_context.reset();
    m_device = nullptr;
    m_platform = nullptr;
    contex_initialized = 0;
}

int OpenCLApp::SetupCL(int platformId, int deviceId) {
    int status = GetPlatform(platformId);
    if (status != CL_SUCCESS) {
        GPULog("GetPlatform error : status = %d\n", status);
        return status;
    }
    status = CreateContext();
    if (status != CL_SUCCESS) {
        GPULog("GetContext error : status = %d\n", status);
        return status;
    }
    status = ChooseDevice(deviceId);
    if (status != CL_SUCCESS) GPULog("GetDevice error : status = %d\n", status);
    return status;
}

int OpenCLApp::GetPlatform(int platformId) {
    if (!FindOpenCL()) return NO_PLATFORM;
    const auto check = [](int status) {
        if (CheckOpenCLStatus(status, "clGetPlatformIDs failed") != 0) GPULog("clGetPlatformIDs failed\n");
        return status;
    };
    cl_uint count = 0;
    int status = check(FindOpenCL()->GetPlatformIDs(0, nullptr, &count));
    if (status != CL_SUCCESS) return status;
    if (count == 0) return NO_PLATFORM;
    GPULog("GetPlatform : num_platform = %u\n", count);
    std::vector<cl_platform_id> platforms(count);
    status = FindOpenCL()->GetPlatformIDs(count, platforms.data(), nullptr);
    if (status != CL_SUCCESS) return status;
    for (cl_uint i = 0; i < count; ++i) {
        char name[256] = {};
        // One byte less than the array holds, which is zeroed, so the name ends with a null in any
        // case.
        status = check(FindOpenCL()->GetPlatformInfo(platforms[i], CL_PLATFORM_NAME, sizeof name - 1, name, nullptr));
        if (status != CL_SUCCESS) return status;
        GPULog("platform_name %u = %s\n", i, name);
    }
    GPULog("GetPlatform : platform_id = %d\n", platformId);
    // Checked after the list has been logged, so the log shows which numbers were possible: with
    // two platforms, 0 and 1.
    if (platformId < 0 || static_cast<cl_uint>(platformId) >= count) return NO_PLATFORM;
    m_platform = platforms[static_cast<size_t>(platformId)];
    return CL_SUCCESS;
}

int OpenCLApp::CreateContext() {
    const cl_context_properties properties[] = {CL_CONTEXT_PLATFORM,
                                                reinterpret_cast<cl_context_properties>(m_platform), 0};
    int status = CL_SUCCESS;
    // Only GPUs come into the context, so a device number counts among these alone.
    cl_context context = FindOpenCL()->CreateContextFromType(properties, CL_DEVICE_TYPE_GPU, nullptr, nullptr, &status);
    CheckOpenCLStatus(status, "clCreateContextFromType failed");
    if (status == CL_SUCCESS && context) {
        m_context.reset(context);
        return CL_SUCCESS;
    }
    FDebugPrintf("Cannot create opencl context\n");
    // Some answer a failure together with a handle that is none.
    if (status == CL_DEVICE_NOT_FOUND || !context) {
        GPULog("%s : status = %d\n", status == CL_DEVICE_NOT_FOUND ? "CL_DEVICE_NOT_FOUND" : "context==0", status);
        GPULog("Cannot find GPU Device\n");
    } else {
        GPULog("status = %d\n", status);
        GPULog("Cannot create opencl context\n");
    }
    return NO_CONTEXT;
}

int OpenCLApp::ChooseDevice(int deviceId) {
    const auto ask = [this](size_t size, void* answer, size_t* needed) {
        const int status = FindOpenCL()->GetContextInfo(m_context.get(), CL_CONTEXT_DEVICES, size, answer, needed);
        CheckOpenCLStatus(status, "clGetContextInfo(CL_CONTEXT_DEVICES) failed");
        return status;
    };
    size_t size = 0;
    int status = ask(0, nullptr, &size);
    if (status != CL_SUCCESS) return status;
    // The answer is in bytes: with handles of 8 bytes, 16 mean two devices, and the valid numbers
    // are 0 and 1.
    std::vector<cl_device_id> devices(size / sizeof(cl_device_id));
    status = ask(size, devices.data(), nullptr);
    if (status != CL_SUCCESS) return status;
    GPULog("devices.size = %zu\n", devices.size());
    GPULog("device_id = %d\n", deviceId);
    if (deviceId < 0 || static_cast<size_t>(deviceId) >= devices.size()) return NO_DEVICE;
    m_device = devices[static_cast<size_t>(deviceId)];
    // Emptied first, so that no answer of an earlier device stays.
    m_deviceInfo = {};
    m_deviceInfo.SetDeviceInfo(m_device);  // what it didn't say stays unknown; without memory it isn't used

    std::string name;
    status = AskDevice(m_device, CL_DEVICE_NAME, "CL_DEVICE_NAME", name);
    if (status != CL_SUCCESS) return status;
    GPULog("name = %s\n", name.c_str());
    status = AskDevice(m_device, CL_DEVICE_VENDOR, "CL_DEVICE_VENDOR", name);
    if (status == CL_SUCCESS) GPULog("vendorName = %s\n", name.c_str());
    return status;
}

int OpenCLApp::GetProgram(const std::string& name, cl_program& program) {
    // This makes an empty entry for a new name. It stays empty when loading or building fails, so
    // the next call tries again.
    GPUProgram& built = m_Programs[name];
    if (!built) {
        KernelFile file;
        file.m_sourceFileName = GetKernelPath(name);
        int status = file.LoadSourceFile();
        if (status == 0) status = CreateProgramWithSource(built, file);
        if (status != 0) return status;
    }
    program = built.get();
    return 0;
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
    // The length is given, so the text needs no closing null.
    program.reset(FindOpenCL()->CreateProgramWithSource(m_context.get(), 1, &source, &length, &status));
    if (!program) return status;
    std::string errors;
    status = Build(program, "source", errors);
    if (!errors.empty()) GPULog("%s", errors.c_str());
    return status;
}

int OpenCLApp::CreateProgramWithBinary(GPUProgram& program, const KernelFile& file) {
    std::vector<cl_device_id> devices;
    std::vector<size_t> lengths;
    std::vector<const unsigned char*> binaries;
    // Three lists in step: entry i of each belongs to the same binary. The pointers reach into
    // `file`, which must stay as it is until the call below is done.
    for (const KernelFile::Binary& binary : file.m_Binaries) {
        devices.push_back(binary.device);
        lengths.push_back(binary.code.size());
        binaries.push_back(binary.code.data());
    }
    int status = CL_SUCCESS;
    program.reset(FindOpenCL()->CreateProgramWithBinary(m_context.get(), static_cast<cl_uint>(devices.size()),
                                                        devices.data(), lengths.data(), binaries.data(), nullptr,
                                                        &status));
    std::string errors;
    // The error text is dropped here; Build has sent it to the debug output already.
    return program ? Build(program, "binary", errors) : status;
}

int OpenCLApp::Build(GPUProgram& program, const char* from, std::string& errors) {
    // No device list means all devices of the program, and without a callback the call returns
    // only when the build is done.
    const int status = FindOpenCL()->BuildProgram(program.get(), 0, nullptr, nullptr, nullptr, nullptr);
    if (status == CL_SUCCESS) return status;
    FDebugPrintf("Cannot build opencl program with %s. Fail after building program.\n", from);
    if (status == CL_BUILD_PROGRAM_FAILURE) {
        size_t size = 0;
        // First the length, then the text. Both must be asked for before the reset below gives the
        // program up.
        FindOpenCL()->GetProgramBuildInfo(program.get(), m_device, CL_PROGRAM_BUILD_LOG, 0, nullptr, &size);
        std::string log(size, '\0');
        FindOpenCL()->GetProgramBuildInfo(program.get(), m_device, CL_PROGRAM_BUILD_LOG, size, log.data(), nullptr);
        errors = "Program build error: " + std::string(log.c_str()) + "\n";
        FDebugPrintf("%s", errors.c_str());
    }
    program.reset();
    return status;
}
