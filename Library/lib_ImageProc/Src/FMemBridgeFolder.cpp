#include "Library/lib_ImageProc/Src/FMemBridgeFolder.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "Library/lib_Util/Src/FDebug.h"

namespace fs = std::filesystem;

namespace {

// Calls `use` with the path of every entry of a folder whose name fits the pattern.
template <class Use>
bool ForEntries(const std::string& folder, const char* pattern, Use use) {
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    if (error) return false;
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        if (fnmatch(pattern, entry->path().filename().c_str(), 0) == 0) use(entry->path().string());
    }
    return true;
}

void RemoveAndLog(const std::string& path) {
    if (remove(path.c_str()) == 0) FDebugPrintf("%s has been removed\n", path.substr(path.rfind('/') + 1).c_str());
}

void RemoveWithFiles(const std::string& folder) {
    ForEntries(folder, "LMR[0-9]*_4K9.bin", RemoveAndLog);
    RemoveAndLog(folder);
}

int Open(const std::string& folder) { return open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); }

}  // namespace

bool FMemBridgeFolder::Make(const std::string& location) {
    std::error_code error;
    if (!m_sPath.empty() && fs::is_directory(m_sPath, error)) return true;
    Remove();
    mkdir(location.c_str(), 0700);
    for (int i = 0; i < 1000; ++i) {
        std::string path = location + "/LMR" + std::to_string(getpid()) + "_" + std::to_string(i) + "_4K9";
        if (mkdir(path.c_str(), 0700) != 0) {
            if (errno == EEXIST) continue;
            return false;
        }
        // A sweep may have come in between. Some file systems lock no folders: there nothing is swept.
        m_iLock = Open(path);
        if (m_iLock >= 0 && (flock(m_iLock, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) &&
            fs::is_directory(path, error)) {
            m_sPath = path;
            return true;
        }
        Remove();
    }
    return false;
}

void FMemBridgeFolder::Remove() {
    if (!m_sPath.empty()) RemoveWithFiles(m_sPath);
    if (m_iLock >= 0) close(m_iLock);
    m_sPath.clear();
    m_iLock = -1;
}

bool FMemBridgeFolder::Sweep(const std::string& location) {
    return ForEntries(location, "LMR[0-9]*_[0-9]*_4K9", [](const std::string& path) {
        int folder = Open(path);
        if (folder < 0) return;
        if (flock(folder, LOCK_EX | LOCK_NB) == 0) RemoveWithFiles(path);
        close(folder);
    });
}
