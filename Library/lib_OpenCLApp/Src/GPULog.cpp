#include "Library/lib_OpenCLApp/Src/GPULog.h"

#include <cstdarg>
#include <cstdio>

#include "Library/lib_Util/Src/FDebug.h"

static std::string gPath;

void SetGPULogPath(const std::string& path) { gPath = path; }

void GPULog(const char* format, ...) {
    if (gPath.empty()) return;
    char text[2048];
    va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    GPULogFile(gPath.data(), text);
}
