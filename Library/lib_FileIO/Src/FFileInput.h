#pragma once

#include "Library/lib_FileIO/Src/FileHandle.h"
#include "Library/lib_Strings/Src/FString.h"

// Reads a local file forward, by bytes or by lines. Files that the maker's tools compressed are refused: nothing here
// could read them. All failures are thrown: FExceptionFileNotFound or another FExceptionFileOpen by the constructor,
// FExceptionEOF when nothing is left to read, FExceptionFileRead for the rest.
class FFileInput {
public:
    enum OpenMode : int { Text = 0, Binary = 1 };  // both read the same bytes here

    FFileInput(const char* path, OpenMode mode);
    virtual ~FFileInput() = default;

    void Read(volatile void* buffer, unsigned long long count);  // all of them, or it throws
    unsigned long long ReadUpTo(volatile void* buffer, unsigned long long count);
    // The line without its line feed, but with a carriage return before it. Empty lines after it are passed over.
    FString ReadLine();

    bool AtEOF() const { return feof(m_File.get()); }  // a read has met the end
    unsigned long long Size() const { return m_ullSize; }
    bool IsCompressed() const { return false; }

private:
    void CheckState() const;

    FileHandle m_File;
    unsigned long long m_ullSize = 0;
};
