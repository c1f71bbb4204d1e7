#include "Library/lib_FileIO/Src/InUseLock.h"

#include <gtest/gtest.h>
#include <linux/magic.h>
#include <sys/resource.h>
#include <sys/statfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <fstream>

#include "tests/kit/TempFolder.h"

static bool s_bShare = false;

extern "C" int fstatfs(int file, struct statfs* disk) noexcept {
    const int answer = static_cast<int>(syscall(SYS_fstatfs, file, disk));
    if (s_bShare) disk->f_type = NFS_SUPER_MAGIC;
    return answer;
}

namespace {

namespace fs = std::filesystem;

TEST(InUseLock, TellsWhatNobodyUsesAnyMore) {
    const TempFolder folder;
    const std::string others[] = {"work-1-2b", "work-1-", "work-2024-12.part"}, left = folder.Path("work-4000000-0");
    for (const std::string& name : others) fs::create_directory(folder.Path(name));
    fs::create_directory(left);
    std::ofstream(folder.Path("work-4000000-1")) << "no folder";
    InUseLock lock;
    const std::string used = lock.Make(folder.Path(), "work-#-#");
    std::vector<std::string> removed;
    EXPECT_TRUE(SweepUnused(folder.Path(), "work-#-#", [&](const std::string& path) { removed.push_back(path); }));
    EXPECT_EQ(removed, std::vector{left});
    lock.Release();
    SweepUnused(folder.Path(), "work-#-#", [&](const std::string& path) { fs::remove(path); });
    EXPECT_FALSE(fs::exists(used));
}

// Where locks don't reach other computers, whose folders lie there, too.
TEST(InUseLock, SweepsNoShares) {
    const TempFolder folder;
    s_bShare = true;
    const std::string path = InUseLock().Make(folder.Path(), "#-#");
    const auto fail = [](const std::string& swept) { ADD_FAILURE() << swept; };
    EXPECT_TRUE(fs::exists(path));
    EXPECT_TRUE(SweepUnused(folder.Path(), "#-#", fail));
    s_bShare = false;
}

TEST(InUseLock, LeavesNothingThatItCannotOpen) {
    const TempFolder folder;
    rlimit old;
    getrlimit(RLIMIT_NOFILE, &old);
    const rlimit none = {0, old.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    const std::string path = InUseLock().Make(folder.Path(), "#-#");
    setrlimit(RLIMIT_NOFILE, &old);
    EXPECT_EQ(path, "");
    EXPECT_TRUE(fs::is_empty(folder.Path()));
}

}  // namespace
