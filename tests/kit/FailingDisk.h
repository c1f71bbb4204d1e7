#pragma once

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

// As long as this lives, whoever waits for the disk is told `error`: of files (S_IFREG) or of folders (S_IFDIR).
// Include this in one file of a test program. Nothing in that program really waits.
class FailingDisk {
public:
    FailingDisk(int error, mode_t kind) { s_iError = error, s_Kind = kind; }
    ~FailingDisk() { s_iError = 0; }
    FailingDisk(const FailingDisk&) = delete;

    static int Wait(int file) {
        struct stat status;
        if (s_iError == 0 || fstat(file, &status) != 0 || (status.st_mode & S_IFMT) != s_Kind) return 0;
        errno = s_iError;
        return -1;
    }

private:
    static inline int s_iError = 0;
    static inline mode_t s_Kind = 0;
};

extern "C" int fsync(int file) { return FailingDisk::Wait(file); }
