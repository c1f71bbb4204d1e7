#include "Library/lib_ImageProc/Src/FMemBridgeFolder.h"

#include <sys/stat.h>

#include <cstdio>
#include <filesystem>
#include <new>

#include "Library/lib_Util/Src/FDebug.h"

namespace fs = std::filesystem;

static constexpr char kName[] = "LMR#_#_4K9";

static void RemoveAndLog(const std::string& path) {
    if (remove(path.c_str()) == 0) FDebugPrintf("%s has been removed\n", path.substr(path.rfind('/') + 1).c_str());
}

static void RemoveWithFiles(const std::string& folder) {
    ForEntries(folder, "LMR#_4K9.bin", RemoveAndLog);
    RemoveAndLog(folder);
}

bool FMemBridgeFolder::Make(const std::string& location) {
    std::error_code error;
    if (!m_sPath.empty() && fs::is_directory(m_sPath, error)) return true;
    Remove();
    mkdir(location.c_str(), 0700);
    m_sPath = m_Lock.Make(location, kName);
    return !m_sPath.empty();
}

void FMemBridgeFolder::Remove() {
    try {
        if (!m_sPath.empty()) RemoveWithFiles(m_sPath);
    } catch (const std::bad_alloc&) {  // unlocked, it is the next sweep's
    }
    m_Lock.Release();
    m_sPath.clear();
}

bool FMemBridgeFolder::Sweep(const std::string& location) { return SweepUnused(location, kName, RemoveWithFiles); }
