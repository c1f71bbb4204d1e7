#include "Library/lib_ImageProc/Src/FMemBridgeFolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <new>

#include "Library/lib_Util/Src/FDebug.h"

namespace fs = std::filesystem;

static void RemoveAndLog(const std::string& path) {
    if (remove(path.c_str()) == 0) FDebugPrintf("%s has been removed\n", path.substr(path.rfind('/') + 1).c_str());
}

static void RemoveWithFiles(const std::string& folder) {
    ForEntries(folder, "LMR[0-9]*_4K9.bin", RemoveAndLog);
    RemoveAndLog(folder);
}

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
        if (m_Lock.Take(path)) {
            m_sPath = path;
            return true;
        }
    }
    return false;
}

void FMemBridgeFolder::Remove() {
    try {
        if (!m_sPath.empty()) RemoveWithFiles(m_sPath);
    } catch (const std::bad_alloc&) {  // unlocked, it is the next sweep's
    }
    m_Lock.Release();
    m_sPath.clear();
}

bool FMemBridgeFolder::Sweep(const std::string& location) {
    return SweepUnused(location, "LMR[0-9]*_[0-9]*_4K9", RemoveWithFiles);
}
