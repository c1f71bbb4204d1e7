/*
 * Wraps a stdio stream for writing. Write flushes it, so a failure the system reports surfaces in
 * the call that caused it, not at the closing, where fclose's answer is dropped.
 */
#include "Library/lib_FileIO/Src/FFileOutput.h"

#include <cstring>

#include "Library/lib_Util/Src/FException.h"

FFileOutput::FFileOutput(const char* path, OpenMode, const char*) : m_File(fopen(path, "wbe")) {
    if (!m_File) throw FExceptionFileOpen(FString("FFileOutput: Cannot open file %s", path));
}

void FFileOutput::Write(const void* data, unsigned long long count) {
    if (fwrite(data, 1, count, m_File.get()) != count || fflush(m_File.get()) != 0) {
        throw FExceptionFileRead("FFileOutput: failed while writing.");
    }
}

void FFileOutput::WriteString(const char* text) { Write(text, strlen(text)); }
