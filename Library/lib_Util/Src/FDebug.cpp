/*
 * Turns failures and trace output into text and sends it to a listener or to a log file.
 * AssertError builds a report, passes it to the debug print and then throws unless it is an
 * assumption. Both printf-like paths format through FormatText into a buffer on the stack. The
 * listener is atomic, while the log file is opened and written under a mutex.
 */
#include "Library/lib_Util/Src/FDebug.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <mutex>

#include "Library/lib_FileIO/Src/FileHandle.h"
#include "Library/lib_Util/Src/FException.h"

namespace {

std::atomic<FDebugListener> g_Listener =
    std::getenv("VRF_LOG") ? [](const char* text) { std::fputs(text, stderr); } : FDebugListener{};
std::mutex g_GPULogLock;
FileHandle g_GPULog;

// Answers the length of the text. What is cut to the buffer still ends its line.
template <size_t Size>
int FormatText(char (&text)[Size], const char* format, va_list arguments) {
    // One byte stays for the closing zero. Of a text that is too long for 2048 bytes, 2046
    // characters remain, then the newline.
    constexpr int kLongest = Size - 1;
    text[0] = 0;
    const int length = vsnprintf(text, Size, format, arguments);
    if (length > kLongest) text[kLongest - 1] = '\n';
    // vsnprintf answers the length the whole text would have had, or a negative value on an error:
    // 3000 becomes 2047 and -1 becomes 0.
    return std::clamp(length, 0, kLongest);
}

}  // namespace

void AssertError(const char* file, unsigned int line, const char* test, unsigned int flags, unsigned int param) {
    bool assumption = flags & 1;
    FString report;
    report.Format("\n%s FAILED\n\tFile:  %s\n\tLine:  %d\n\tTest:  %s\n", assumption ? "ASSUMPTION" : "ASSERTION",
                  file ? file : "?", static_cast<int>(line), test ? test : "?");
    if (flags & 2) {
        FString value;
        value.Format("\tParam: 0x%08X = %d\n", param, static_cast<int>(param));
        report += value;
    }
    // Goes through "%s" because the text of the test may itself hold percent signs, as in a % b.
    FDebugPrintf("%s", static_cast<const char*>(report));
    if (!assumption) throw FException(report);
}

int FDebugPrintf(const char* format, ...) {
    // Read once, so that the pointer cannot become null between the test and the call when another
    // thread takes the listener off.
    FDebugListener listener = g_Listener.load(std::memory_order_relaxed);
    if (!listener) return 0;
    char text[2048];
    va_list arguments;
    va_start(arguments, format);
    int length = FormatText(text, format, arguments);
    va_end(arguments);
    listener(text);
    return length;
}

void SetDebugListener(FDebugListener listener) { g_Listener = listener; }

void LogFile(const char*) {}

void GPULogFile(char* path, const char* text) {
    time_t now = time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    std::lock_guard guard(g_GPULogLock);
    // A failed open leaves the handle empty, so the next call tries again with its own path.
    if (!g_GPULog) g_GPULog.reset(fopen(path, "ae"));
    if (!g_GPULog) return;
    // tm_year counts from 1900: 2025 is stored as 125 and printed as 25.
    fprintf(g_GPULog.get(), "%02d/%02d/%02d %02d:%02d:%02d %s", local.tm_mon + 1, local.tm_mday, local.tm_year - 100,
            local.tm_hour, local.tm_min, local.tm_sec, text);
    fflush(g_GPULog.get());
}

int FGPUDebugLogPrintf(char* path, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    int length = FGPUDebugLogVPrintf(path, format, arguments);
    va_end(arguments);
    return length;
}

int FGPUDebugLogVPrintf(char* path, const char* format, va_list arguments) {
    char text[2048];
    int length = FormatText(text, format, arguments);
    GPULogFile(path, text);
    return length;
}
