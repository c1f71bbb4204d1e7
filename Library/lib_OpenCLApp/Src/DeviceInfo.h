#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "Library/lib_OpenCLApp/Src/OpenCLLibrary.h"

// What a device says about itself. Before anybody asked it, it is a GPU without memory.
class DeviceInfo {
public:
    // Asks all questions. The first that fails ends it with its status; the rest stays as it was.
    int SetDeviceInfo(cl_device_id device);

    uint64_t Number(cl_device_info question) const;
    std::string Text(cl_device_info question) const;
    const std::vector<size_t>& MaxWorkItemSizes() const { return m_MaxWorkItemSizes; }

private:
    std::map<cl_device_info, uint64_t> m_Numbers;  // those that it answered
    std::map<cl_device_info, std::string> m_Texts;
    std::vector<size_t> m_MaxWorkItemSizes;
};

// Asks for a text; `name` is that of the question. The log tells of a failure, and the text stays as it was.
int AskDevice(cl_device_id device, cl_device_info question, const std::string& name, std::string& text);
