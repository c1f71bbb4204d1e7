/*
 * Makes numbered folders that are held by a flock on their descriptor, and sweeps those whose lock
 * can be taken. The kernel drops the lock when the descriptor is closed, also when the process
 * crashes. Make and SweepUnused may race for one folder, so both lock without waiting and then
 * check that the path still names what they locked.
 */
#include "Library/lib_FileIO/Src/InUseLock.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

static int Open(const std::string& folder) {
    return open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
}

// On network shares each computer would lock folders for itself, and sweep what others use.
static bool Lock(int folder) {
    struct statfs disk;
    if (fstatfs(folder, &disk) != 0) return false;
    switch (disk.f_type) {
        case NFS_SUPER_MAGIC:
        case CIFS_SUPER_MAGIC:
        case SMB2_SUPER_MAGIC:
            // Not EWOULDBLOCK: Make then keeps its folder without a lock, while SweepUnused leaves
            // it alone.
            errno = ENOLCK;
            return false;
        default:
            return flock(folder, LOCK_EX | LOCK_NB) == 0;
    }
}

// What was opened may have gone since, and something new may have its name.
static bool HasName(int folder, const std::string& path) {
    struct stat opened, named;
    return fstat(folder, &opened) == 0 && lstat(path.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
           opened.st_ino == named.st_ino;
}

// Fills the first # only, so process 812 turns "vrf-#-#" into "vrf-812-#" and then "vrf-812-0".
// Without a # in the form, replace throws std::out_of_range.
static std::string WithNumber(std::string form, const std::string& number) {
    return form.replace(form.find('#'), 1, number);
}

std::string InUseLock::Make(const std::string& place, const char* form) {
    const std::string name = WithNumber(form, std::to_string(getpid()));
    for (int i = 0; i < 1000; ++i) {
        Release();
        std::string path = place + "/" + WithNumber(name, std::to_string(i));
        if (mkdir(path.c_str(), 0700) != 0) {
            if (errno == EEXIST) continue;
            return {};
        }
        m_iFolder = Open(path);
        // ENOENT means that a sweep took the folder right after mkdir; the next number is tried.
        if (m_iFolder < 0 && errno != ENOENT) {
            remove(path.c_str());
            return {};
        }
        // A sweep may have come in between, or be about to: what was made goes with it.
        if (m_iFolder >= 0 && (Lock(m_iFolder) || errno != EWOULDBLOCK) && HasName(m_iFolder, path)) return path;
    }
    Release();
    return {};
}

void InUseLock::Release() {
    if (m_iFolder >= 0) close(m_iFolder);
    m_iFolder = -1;
}

bool ForEntries(const std::string& folder, const char* form, const UsePath& use) {
    std::string pattern = form;
    while (pattern.find('#') != std::string::npos) pattern = WithNumber(pattern, "+([0-9])");
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    if (error) return false;
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        // "+([0-9])" means one or more digits only with FNM_EXTMATCH. A * or ? in the form would
        // act as a wildcard, too.
        if (fnmatch(pattern.c_str(), entry->path().filename().c_str(), FNM_EXTMATCH) == 0) use(entry->path());
    }
    return true;
}

bool SweepUnused(const std::string& place, const char* form, const UsePath& remove) {
    return ForEntries(place, form, [&](const std::string& path) {
        const int folder = Open(path);
        if (folder < 0) return;
        // The lock is held until `remove` is done, so a Make that has just opened this folder
        // fails to lock it and goes on to another number.
        if (Lock(folder) && HasName(folder, path)) remove(path);
        close(folder);
    });
}
