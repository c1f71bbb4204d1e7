#pragma once

// Reports a failed assertion by throwing an FException with the report. With bit 0 of `flags` it is only an assumption:
// the report goes to the debug print and the call returns. Bit 1 adds `param` to the report.
void AssertError(char const* file, unsigned int line, char const* test, unsigned int flags, unsigned int param);

// Tests an invariant. `file` is the path of the unit without its ending.
#define F_ASSERT(file, test) ((test) ? void() : AssertError(file, __LINE__, #test, 0, 0))

// The debug print: it formats nothing and drops its text; the result is the length the text would have. Texts and
// arguments are still checked by the compiler. Costs next to nothing while no listener is set.
int FDebugPrintf(char const* format, ...) __attribute__((format(printf, 1, 2)));
// Where debug texts go, for tests and developers; null (the default) drops them.
using FDebugListener = void (*)(char const* text);
void SetDebugListener(FDebugListener listener);

void LogFile(char const* text);

// The log of the GPU path: one time-stamped line a call. The first file that opens stays the log of the process.
void GPULogFile(char* path, char const* text);
int FGPUDebugLogPrintf(char* path, char const* format, ...) __attribute__((format(printf, 2, 3)));
