#pragma once

#include "Library/lib_FileIO/Src/FileHandle.h"

// Writes a new local file, or an existing one anew. Every call hands its bytes to the system before it returns and
// throws FExceptionFileRead when that fails; the constructor throws FExceptionFileOpen.
class FFileOutput {
public:
    enum OpenMode : int { Text = 0, Binary = 1 };  // both write the same bytes here

    FFileOutput(const char* path, OpenMode mode, const char* unused = nullptr);
    virtual ~FFileOutput() = default;

    void Write(const void* data, unsigned long long count);
    void WriteString(const char* text);  // without its terminator
    bool AtEOF() const { return feof(m_File.get()); }

private:
    FileHandle m_File;
};
