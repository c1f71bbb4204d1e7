#pragma once

#include <map>
#include <string>

#include "Library/lib_OpenCLApp/Src/DeviceInfo.h"
#include "Library/lib_OpenCLApp/Src/KernelFile.h"
#include "Library/lib_OpenCLApp/Src/OpenCLLibrary.h"

// The device that this engine develops on, and the programs built for it. One request at a time uses it. It is made
// while the engine is being loaded, when nothing may fail.
class OpenCLApp {
public:
    // Makes the device of that place in the list of that platform ready, unless one is. Returns 0 when stages can run
    // on it; else a negative status, and nothing is kept.
    int Prepare(int platformId, int deviceId, const std::string& logPath);
    // After a failure: the next request starts anew.
    void CleanContext();

    cl_context GetContext() const { return m_context.get(); }
    cl_device_id GetDevice() const { return m_device; }
    const DeviceInfo& GetDeviceInfo() const { return m_deviceInfo; }

    // The program of that name, built at its first use. Returns 0, the status of OpenCL, or that of the file.
    int GetProgram(const std::string& name, cl_program& program);
    // They leave `program` empty when they fail, and return the same.
    int CreateProgramWithSource(GPUProgram& program, const KernelFile& file);
    int CreateProgramWithBinary(GPUProgram& program, const KernelFile& file);
    int LoadSourceProgam(const std::string& path, GPUProgram& program);  // from plain text

    void SetKernelFolder(const std::string& folder) { m_sKernelFolder = folder; }
    std::string GetKernelPath(const std::string& program) const;

private:
    int SetupCL(int platformId, int deviceId);
    int GetPlatform(int platformId);
    int CreateContext();
    int ChooseDevice(int deviceId);
    int Build(GPUProgram& program, const char* from, std::string& errors);

    cl_platform_id m_platform = nullptr;
    GPUContext m_context;
    cl_device_id m_device = nullptr;
    DeviceInfo m_deviceInfo;
    std::map<std::string, GPUProgram> m_Programs;  // goes before the context
    std::string m_sKernelFolder;                   // empty: it lies beside the engine
};

// Programs that load an engine can see what it works on, and how many requests found the device ready since it was made
// so: 0 while there is none.
extern __attribute__((visibility("default"))) OpenCLApp openCLApp;
extern __attribute__((visibility("default"))) int32_t contex_initialized;

// A step on the device failed with that status; the log says which.
struct GPUFailure {
    int status;
};
