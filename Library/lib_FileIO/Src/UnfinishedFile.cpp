#include "Library/lib_FileIO/Src/UnfinishedFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

static std::error_code LastError() { return {errno, std::generic_category()}; }

// A new and empty file, or none.
static bool Create(const std::string& path) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return file >= 0 && close(file) == 0;
}

UnfinishedFile::UnfinishedFile(const std::string& folder) {
    const std::string place = folder.empty() ? "." : folder;
    SweepUnused(place, "vrf-[0-9]*-[0-9]*.part", [](const std::string& path) { unlink(path.c_str()); });
    for (int i = 0; i < 1000; ++i) {
        m_sPath = place + "/vrf-" + std::to_string(getpid()) + "-" + std::to_string(i) + ".part";
        if (Create(m_sPath)) {
            if (m_Lock.Take(m_sPath)) return;
        } else if (errno != EEXIST) {
            break;
        }
    }
    m_sPath.clear();
}

UnfinishedFile::~UnfinishedFile() {
    if (!m_sPath.empty()) unlink(m_sPath.c_str());
}

std::error_code UnfinishedFile::MoveTo(const std::string& path) {
    if (renameat2(AT_FDCWD, m_sPath.c_str(), AT_FDCWD, path.c_str(), RENAME_NOREPLACE) == 0) {
        m_sPath.clear();
        return {};
    }
    if (errno != EINVAL && errno != ENOSYS) return LastError();
    // This file system can only replace: an empty file keeps the name free of others.
    if (!Create(path)) return LastError();
    const std::error_code error = Replace(path);
    if (error) unlink(path.c_str());
    return error;
}

std::error_code UnfinishedFile::Replace(const std::string& path) {
    if (rename(m_sPath.c_str(), path.c_str()) != 0) return LastError();
    m_sPath.clear();
    return {};
}
