#include "Library/lib_FileIO/Src/InUseLock.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdarg>

#include "tests/kit/TempFolder.h"

static bool s_bDenied = false;  // nobody gets a lock

extern "C" int fcntl(int file, int command, ...) {
    va_list arguments;
    va_start(arguments, command);
    const long argument = va_arg(arguments, long);
    va_end(arguments);
    if (s_bDenied && command == F_OFD_SETLK) return errno = EACCES, -1;
    return static_cast<int>(syscall(SYS_fcntl, file, command, argument));
}

namespace {

// Network shares keep everybody else from writing what is locked.
TEST(InUseLock, LocksNothingThatIsWritten) {
    const TempFolder folder;
    InUseLock lock;
    const int writer = open(lock.Make(folder.Path(), "#-#", MakeEmptyFile).c_str(), O_RDWR);
    struct flock bytes = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = off_t{1} << 40, .l_pid = 0};
    EXPECT_EQ(fcntl(writer, F_OFD_SETLK, &bytes), 0);
    EXPECT_EQ(flock(writer, LOCK_EX | LOCK_NB), 0);
    close(writer);
}

// Some systems say so as if somebody else had the lock.
TEST(InUseLock, DoesWithoutWhereLocksAreDenied) {
    const TempFolder folder;
    s_bDenied = true;
    const std::string path = InUseLock().Make(folder.Path(), "#-#", MakeEmptyFile);
    s_bDenied = false;
    EXPECT_TRUE(std::filesystem::remove(path));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

TEST(InUseLock, LeavesNothingThatItCannotOpen) {
    const TempFolder folder;
    rlimit old;
    getrlimit(RLIMIT_NOFILE, &old);
    const rlimit none = {0, old.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    const std::string path = InUseLock().Make(folder.Path(), "#-#", MakeOwnFolder);
    setrlimit(RLIMIT_NOFILE, &old);
    EXPECT_EQ(path, "");
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

}  // namespace
