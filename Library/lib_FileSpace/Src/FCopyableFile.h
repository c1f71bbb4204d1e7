#pragma once

#include <vector>

#include "Library/lib_FileSpace/Src/FIFolder.h"

// The copying half of a file handle: reads the storage class's file and writes what it reads to a new file of the
// folder that the destination URL names.
class FCopyableFile : public FIFile {
public:
    bool CopyFileBegin(FUnicodeStr destinationURL, long long* totalSize, long long chunkSize) override;
    // Copies up to `count` bytes, at most a chunk, and answers what the destination's Write answers.
    long long CopyFileCopyChunk(long long count) override;
    void CopyFileEnd() override;

private:
    FIFolderPtr m_pFolder;
    FIFilePtr m_pFile;  // closed before its folder
    std::vector<unsigned char> m_Buffer;
};
