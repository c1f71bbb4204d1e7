#include "Library/lib_FileIO/Src/FFileOutput.h"

#include <cstring>

#include "Library/lib_Util/Src/FException.h"

FFileOutput::FFileOutput(char const* path, OpenMode, char const*) : m_File(fopen(path, "wbe")) {
    if (!m_File) throw FExceptionFileOpen(FString("FFileOutput: Cannot open file %s", path));
}

void FFileOutput::Write(void const* data, unsigned long long count) {
    if (fwrite(data, 1, count, m_File.get()) != count || fflush(m_File.get()) != 0) {
        throw FExceptionFileRead("FFileOutput: failed while writing.");
    }
}

void FFileOutput::WriteString(char const* text) { Write(text, strlen(text)); }
