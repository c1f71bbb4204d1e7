/*
 * Holds one log path for the whole process and passes messages on to it; without a path they are
 * dropped.
 */
#include "Library/lib_OpenCLApp/Src/GPULog.h"

#include <cstdarg>

#include "Library/lib_Util/Src/FDebug.h"

static std::string gPath;

void SetGPULogPath(const std::string& path) { gPath = path; }

void GPULog(const char* format, ...) {
    if (gPath.empty()) return;
    va_list values;
    va_start(values, format);
    FGPUDebugLogVPrintf(gPath.data(), format, values);
    va_end(values);
}
