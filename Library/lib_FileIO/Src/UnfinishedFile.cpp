#include "Library/lib_FileIO/Src/UnfinishedFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "Library/lib_FileIO/Src/WaitForDisk.h"

static std::error_code LastError() { return {errno, std::generic_category()}; }

UnfinishedFile::UnfinishedFile(const std::string& folder) {
    constexpr char kName[] = "vrf-#-#.unfinished";
    const std::string place = folder.empty() ? "." : folder;
    SweepUnused(place, kName, [](const std::string& path) { unlink(path.c_str()); });
    m_sPath = m_Lock.Make(place, kName, MakeEmptyFile);
}

UnfinishedFile::~UnfinishedFile() {
    if (!m_sPath.empty()) unlink(m_sPath.c_str());
}

std::error_code UnfinishedFile::MoveTo(const std::string& path) {
    if (renameat2(AT_FDCWD, m_sPath.c_str(), AT_FDCWD, path.c_str(), RENAME_NOREPLACE) == 0) return HasMovedTo(path);
    if (errno != EINVAL && errno != ENOSYS) return LastError();
    // This file system can only replace: an empty file keeps the name free of others.
    if (!MakeEmptyFile(path)) return LastError();
    if (rename(m_sPath.c_str(), path.c_str()) == 0) return HasMovedTo(path);
    const std::error_code error = LastError();
    unlink(path.c_str());
    return error;
}

std::error_code UnfinishedFile::Replace(const std::string& path) {
    return rename(m_sPath.c_str(), path.c_str()) == 0 ? HasMovedTo(path) : LastError();
}

std::error_code UnfinishedFile::HasMovedTo(const std::string& path) {
    m_sPath.clear();
    return WaitForName(path);
}
