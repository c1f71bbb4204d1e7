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
    const int length = std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    if (length >= static_cast<int>(sizeof text)) text[sizeof text - 2] = '\n';  // what is cut still ends its line
    GPULogFile(gPath.data(), text);
}
