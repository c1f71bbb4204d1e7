#pragma once

#include <string>

// The GPU log as everything on the device's side writes to it. Whoever asks for the device says where the log lies.
void SetGPULogPath(const std::string& path);
void GPULog(const char* format, ...) __attribute__((format(printf, 1, 2)));
