/*
 * Copies in steps that share the destination's handles and one buffer: CopyFileBegin opens,
 * CopyFileCopyChunk is called repeatedly, CopyFileEnd closes. A set m_pFile marks a copy in
 * progress; Begin throws when there is one, the other two when there is none.
 */
#include "Library/lib_FileSpace/Src/FCopyableFile.h"

#include <algorithm>

#include "Library/lib_FileSpace/Src/FFileSpace.h"

bool FCopyableFile::CopyFileBegin(FUnicodeStr destinationURL, long long* totalSize, long long chunkSize) {
    if (totalSize) *totalSize = 0;
    if (m_pFile) throw FException("Copy in Progress!");

    const FUnicodeStr slash("/");
    FArray<FUnicodeStr> parts;
    PathSplit(destinationURL, parts, slash);
    if (parts.GetSize() == 0) return false;
    FUnicodeStr fileName = parts[static_cast<int>(parts.GetSize()) - 1], folderURL, unused;
    parts.RemoveAt(parts.GetSize() - 1);
    PathJoin(parts, folderURL, slash);

    // Allocated before the destination is created, and kept in locals until nothing can fail: a
    // failed Begin leaves no copy in progress.
    std::vector<unsigned char> buffer(chunkSize < 1 ? 4096 : static_cast<size_t>(chunkSize));
    FIFolderPtr folder(FFileSpace::CreateFolderHandle(folderURL, unused, true));
    FIFilePtr file(folder ? folder->CreateFileHandle(fileName, ForWriting) : nullptr);
    if (!file) return false;
    if (totalSize) *totalSize = static_cast<long long>(GetFileSize());
    m_pFolder = std::move(folder);
    m_pFile = std::move(file);
    m_Buffer = std::move(buffer);
    return true;
}

long long FCopyableFile::CopyFileCopyChunk(long long count) {
    if (!m_pFile) throw FException("Destination file not opened!");
    auto size = static_cast<long long>(m_Buffer.size());
    // With a chunk of 4096, a count of 10000 reads at most 4096 bytes and a negative one none.
    unsigned long long read = ReadUpTo(m_Buffer.data(), static_cast<unsigned long long>(std::clamp(count, 0LL, size)));
    return m_pFile->Write(m_Buffer.data(), read);
}

void FCopyableFile::CopyFileEnd() {
    if (!m_pFile) throw FException("Destination file not opened!");
    m_pFile.reset();
    m_pFolder.reset();
    m_Buffer = {};
}
