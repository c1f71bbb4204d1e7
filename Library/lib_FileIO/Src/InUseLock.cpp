#include "Library/lib_FileIO/Src/InUseLock.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

// Network shares lock only what may be written, which folders cannot be.
static int Open(const std::string& path) {
    constexpr int kFlags = O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC;
    const int file = open(path.c_str(), O_RDWR | kFlags);
    return file >= 0 || errno != EISDIR ? file : open(path.c_str(), O_RDONLY | kFlags);
}

// A file is locked far behind its end: on some network shares nobody else can write what is locked.
static struct flock PlaceOfLock() {
    struct flock place = {};
    place.l_type = F_WRLCK;
    place.l_whence = SEEK_SET;
    place.l_start = off_t{1} << 61;
    place.l_len = 1;
    return place;
}

static bool Lock(int file) {
    struct stat status;
    if (fstat(file, &status) == 0 && S_ISDIR(status.st_mode)) return flock(file, LOCK_EX | LOCK_NB) == 0;
    struct flock place = PlaceOfLock();
    return fcntl(file, F_OFD_SETLK, &place) == 0;
}

// Asked after a refusal. Some shares tell it in the same words as systems where nobody gets a lock.
static bool IsLockedByAnother(int file) {
    if (errno == EAGAIN) return true;
    struct flock place = PlaceOfLock();
    return fcntl(file, F_OFD_GETLK, &place) == 0 && place.l_type != F_UNLCK;
}

// What was opened may have gone since, and something new may have its name.
static bool HasName(int file, const std::string& path) {
    struct stat opened, named;
    return fstat(file, &opened) == 0 && lstat(path.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
           opened.st_ino == named.st_ino;
}

static std::string WithNumber(std::string form, const std::string& number) {
    return form.replace(form.find('#'), 1, number);
}

std::string InUseLock::Make(const std::string& folder, const char* form, MakePath make) {
    const std::string name = WithNumber(form, std::to_string(getpid()));
    for (int i = 0; i < 1000; ++i) {
        Release();
        std::string path = folder + "/" + WithNumber(name, std::to_string(i));
        if (!make(path)) {
            if (errno == EEXIST) continue;
            return {};
        }
        m_iFile = Open(path);
        if (m_iFile < 0 && errno != ENOENT) {
            remove(path.c_str());
            return {};
        }
        // A sweep may have come in between, or be about to: what was made goes with it.
        if (m_iFile >= 0 && (Lock(m_iFile) || !IsLockedByAnother(m_iFile)) && HasName(m_iFile, path)) return path;
    }
    Release();
    return {};
}

void InUseLock::Release() {
    if (m_iFile >= 0) close(m_iFile);
    m_iFile = -1;
}

bool MakeEmptyFile(const std::string& path) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file >= 0) close(file);
    return file >= 0;
}

bool MakeOwnFolder(const std::string& path) { return mkdir(path.c_str(), 0700) == 0; }

bool ForEntries(const std::string& folder, const char* form, const UsePath& use) {
    std::string pattern = form;
    while (pattern.find('#') != std::string::npos) pattern = WithNumber(pattern, "+([0-9])");
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    if (error) return false;
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        if (fnmatch(pattern.c_str(), entry->path().filename().c_str(), FNM_EXTMATCH) == 0) use(entry->path());
    }
    return true;
}

bool SweepUnused(const std::string& folder, const char* form, const UsePath& remove) {
    return ForEntries(folder, form, [&](const std::string& path) {
        const int file = Open(path);
        if (file < 0) return;
        if (Lock(file) && HasName(file, path)) remove(path);
        close(file);
    });
}
