#pragma once

#include <cstdarg>

// Reports a failed assertion by throwing an FException with the report. With bit 0 of `flags` it is only an assumption:
// the report goes to the debug print and the call returns. Bit 1 adds `param` to the report.
void AssertError(const char* file, unsigned int line, const char* test, unsigned int flags, unsigned int param);

// Tests an invariant. `file` is the path of the unit without its ending.
#define F_ASSERT(file, test) ((test) ? void() : AssertError(file, __LINE__, #test, 0, 0))

// The debug print. Without a listener, the default, it returns 0 at once and formats nothing, so that it may stand in
// loops. With one it hands over the text and answers its length. Text beyond 2047 characters is cut, and still ends its
// line. Where the environment has VRF_LOG, standard error listens.
int FDebugPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
// For tests and developers. Called on whatever thread prints; null takes it off.
using FDebugListener = void (*)(const char* text);
void SetDebugListener(FDebugListener listener);

void LogFile(const char* text);

// The log of the GPU path: one time-stamped line a call. The first file that opens stays the log of the process.
void GPULogFile(char* path, const char* text);
int FGPUDebugLogPrintf(char* path, const char* format, ...) __attribute__((format(printf, 2, 3)));
int FGPUDebugLogVPrintf(char* path, const char* format, va_list arguments) __attribute__((format(printf, 2, 0)));
