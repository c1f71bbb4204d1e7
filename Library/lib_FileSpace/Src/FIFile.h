#pragma once

#include <cstdint>
#include <memory>

#include "Library/lib_Strings/Src/FUnicodeStr.h"

// Ends a handle of the file space the way its storage class wants it.
struct CloseHandle {
    template <class Handle>
    void operator()(Handle* handle) const {
        handle->Close();
    }
};

// An open file of a storage class.
class FIFile {
public:
    enum OpenMode : unsigned int {  // a set of bits; a file opened for writing is emptied unless it appends
        ForReading = 1,
        ForWriting = 2,
        Appending = 4,
        OnlyNew = 8,  // with writing: no handle for a file that is there already
    };
    struct FileAttribs {
        static constexpr unsigned char ReadOnly = 1;
        unsigned char flags;
        uint32_t modified, created, accessed;  // seconds since 1970
    };

    virtual ~FIFile() = default;
    virtual void Close() = 0;  // and deletes the handle
    virtual void Seek(unsigned long long position) = 0;
    virtual unsigned long long Tell() const = 0;
    virtual bool ReadLine(FUnicodeStr& line) = 0;                            // with its line end
    virtual bool ReadLineData(FUnicodeStr& line) = 0;                        // without it
    virtual void Read(volatile void* buffer, unsigned long long count) = 0;  // all of them, or it throws
    virtual unsigned long long ReadUpTo(volatile void* buffer, unsigned long long count) = 0;
    virtual long long Write(const void* data, unsigned long long count) = 0;  // 0 for success
    virtual void Flush() = 0;
    virtual void SetFileSize(unsigned long long size) = 0;
    virtual unsigned long long GetFileSize() = 0;
    virtual FUnicodeStr GetURL() = 0;
    virtual void GetFileAttribs(FileAttribs* attribs) = 0;
    virtual void SetFileAttribs(FileAttribs* attribs) = 0;

    // Copies this file piece by piece, so that the caller can show progress. Begin answers false when the destination
    // cannot be made.
    virtual bool CopyFileBegin(FUnicodeStr destinationURL, long long* totalSize, long long chunkSize) = 0;
    virtual long long CopyFileCopyChunk(long long count) = 0;
    virtual void CopyFileEnd() = 0;
};

using FIFilePtr = std::unique_ptr<FIFile, CloseHandle>;
