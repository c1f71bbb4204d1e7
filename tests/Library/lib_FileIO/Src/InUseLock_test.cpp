#include "Library/lib_FileIO/Src/InUseLock.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include "tests/kit/TempFolder.h"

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
