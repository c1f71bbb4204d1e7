#include "Library/lib_FileIO/Src/InUseLock.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

static int Open(const std::string& path) { return open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC); }

// What was opened may have gone since, and something new may have its name.
static bool HasName(int file, const std::string& path) {
    struct stat opened, named;
    return fstat(file, &opened) == 0 && lstat(path.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
           opened.st_ino == named.st_ino;
}

bool InUseLock::Take(const std::string& path) {
    Release();
    m_iFile = Open(path);
    if (m_iFile >= 0 && (flock(m_iFile, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) && HasName(m_iFile, path)) {
        return true;
    }
    Release();
    return false;
}

void InUseLock::Release() {
    if (m_iFile >= 0) close(m_iFile);
    m_iFile = -1;
}

bool ForEntries(const std::string& folder, const char* pattern, const UsePath& use) {
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    if (error) return false;
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        if (fnmatch(pattern, entry->path().filename().c_str(), 0) == 0) use(entry->path());
    }
    return true;
}

bool SweepUnused(const std::string& folder, const char* pattern, const UsePath& remove) {
    return ForEntries(folder, pattern, [&](const std::string& path) {
        const int file = Open(path);
        if (file < 0) return;
        if (flock(file, LOCK_EX | LOCK_NB) == 0 && HasName(file, path)) remove(path);
        close(file);
    });
}
