#include "Library/lib_FileIO/Src/UnfinishedFile.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <linux/magic.h>
#include <sys/inotify.h>
#include <sys/statfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdarg>
#include <fstream>
#include <functional>
#include <optional>
#include <utility>

#include "tests/kit/FailingDisk.h"
#include "tests/kit/TempFolder.h"

// A card has no files without names, those of a share can't be trusted, and those of a sandbox never get one.
enum class Disk { Own, Card, Share, Sandbox };
static Disk s_Disk = Disk::Own;
static std::function<void()> s_AtRename;

extern "C" int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const int mode = va_arg(arguments, int);
    va_end(arguments);
    if (s_Disk == Disk::Card && (flags & O_TMPFILE) == O_TMPFILE) return errno = EOPNOTSUPP, -1;
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

extern "C" int linkat(int fromFolder, const char* from, int toFolder, const char* to, int flags) noexcept {
    if (s_Disk == Disk::Sandbox) return errno = EACCES, -1;
    return static_cast<int>(syscall(SYS_linkat, fromFolder, from, toFolder, to, flags));
}

extern "C" int rename(const char* from, const char* to) noexcept {
    if (s_AtRename) std::exchange(s_AtRename, nullptr)();
    return static_cast<int>(syscall(SYS_rename, from, to));
}

extern "C" int statfs(const char* path, struct statfs* disk) noexcept {
    const int answer = static_cast<int>(syscall(SYS_statfs, path, disk));
    if (s_Disk == Disk::Share) disk->f_type = SMB2_SUPER_MAGIC;
    if (s_Disk == Disk::Card) disk->f_type = MSDOS_SUPER_MAGIC;
    return answer;
}

namespace {

namespace fs = std::filesystem;

std::vector<std::string> Names(const TempFolder& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder.Path())) names.push_back(entry.path().filename());
    return names;
}

std::string TextOf(const std::string& path) {
    std::string text;
    std::ifstream(path) >> text;
    return text;
}

void Write(UnfinishedFile& file, std::string_view text) {
    const int descriptor = file.Make();
    EXPECT_EQ(write(descriptor, text.data(), text.size()), static_cast<ssize_t>(text.size()));
    close(descriptor);
}

TEST(UnfinishedFile, HasItsNameWhenItIsWhole) {
    for (Disk disk : {Disk::Own, Disk::Card, Disk::Share, Disk::Sandbox}) {
        SCOPED_TRACE(static_cast<int>(disk));
        s_Disk = disk;
        const TempFolder folder;
        std::ofstream(folder.Path("a")) << "older";
        std::optional<UnfinishedFile> first(folder.Path()), second(folder.Path()), third(folder.Path());
        Write(*first, "first");
        Write(*second, "second");
        Write(*third, "third");

        EXPECT_EQ(first->MoveTo(folder.Path("a")), std::errc::file_exists);
        EXPECT_EQ(Names(folder).size(), disk == Disk::Own ? 1u : disk == Disk::Sandbox ? 2u : 4u);
        s_AtRename = [&] { EXPECT_EQ(second->MoveTo(folder.Path("b")), std::errc::file_exists); };
        EXPECT_EQ(first->MoveTo(folder.Path("b")), std::error_code());
        s_AtRename = nullptr;
        EXPECT_EQ(second->MoveTo(folder.Path("b")), std::errc::file_exists);
        EXPECT_EQ(TextOf(folder.Path("a")), "older");
        EXPECT_EQ(TextOf(folder.Path("b")), "first");
        EXPECT_EQ(second->Replace(folder.Path("a")), std::error_code());
        EXPECT_EQ(TextOf(folder.Path("a")), "second");

        first.reset();
        second.reset();
        third.reset();
        EXPECT_THAT(Names(folder), testing::UnorderedElementsAre("a", "b"));
        EXPECT_EQ(UnfinishedFile(folder.Path("missing")).Make(), -1);
        EXPECT_EQ(errno, ENOENT);
    }
    s_Disk = Disk::Own;
}

TEST(UnfinishedFile, GivesANameBackUnlessItHasIt) {
    s_Disk = Disk::Card;
    const TempFolder folder;
    UnfinishedFile file(folder.Path());
    Write(file, "whole");
    const std::string own = folder.Path(Names(folder).front());
    s_AtRename = [&] { fs::rename(own, folder.Path("a")); };  // a server that restarts does it, and answers wrongly
    EXPECT_EQ(file.MoveTo(folder.Path("a")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(TextOf(folder.Path("a")), "whole");
    s_AtRename = [&] { fs::create_directory(own); };  // which can't replace a file
    EXPECT_EQ(file.MoveTo(folder.Path("b")), std::errc::not_a_directory);
    EXPECT_FALSE(fs::exists(folder.Path("b")));
    s_Disk = Disk::Own;
}

TEST(UnfinishedFile, HasNoOtherNameWhereItReplacesNothing) {
    const TempFolder folder;
    UnfinishedFile file(folder.Path());
    Write(file, "new");
    s_AtRename = [&] { ADD_FAILURE() << "a process that ends now leaves " << Names(folder).front(); };
    EXPECT_EQ(file.Replace(folder.Path("a")), std::error_code());
    s_AtRename = nullptr;
    EXPECT_EQ(TextOf(folder.Path("a")), "new");
}

// As programs do that upload or print whatever is put into a folder.
TEST(UnfinishedFile, IsSeenByWhoWatchesTheFolder) {
    const TempFolder folder;
    UnfinishedFile file(folder.Path());
    Write(file, "new");
    const int watch = inotify_init1(IN_NONBLOCK);
    inotify_add_watch(watch, folder.Path().c_str(), IN_CLOSE_WRITE | IN_MOVED_TO);
    EXPECT_EQ(file.MoveTo(folder.Path("a")), std::error_code());
    alignas(inotify_event) char event[sizeof(inotify_event) + NAME_MAX + 1] = {};
    EXPECT_GT(read(watch, event, sizeof event), 0);
    EXPECT_STREQ(reinterpret_cast<const inotify_event*>(event)->name, "a");
    close(watch);
}

// Some file systems keep nothing of it before.
TEST(UnfinishedFile, IsWaitedForWithItsName) {
    const TempFolder folder;
    UnfinishedFile moved(folder.Path()), replacing(folder.Path());
    Write(moved, "moved");
    Write(replacing, "replacing");
    std::ofstream(folder.Path("a")) << "older";
    const FailingDisk disk(EIO, S_IFREG);
    EXPECT_EQ(moved.MoveTo(folder.Path("b")), std::errc::io_error);
    EXPECT_FALSE(fs::exists(folder.Path("b")));
    EXPECT_EQ(replacing.Replace(folder.Path("a")), std::errc::io_error);
    EXPECT_EQ(TextOf(folder.Path("a")), "older");

    s_Disk = Disk::Card;  // where only a file that is waited for once more is found by its new name
    UnfinishedFile renamed(folder.Path());
    Write(renamed, "renamed");
    EXPECT_EQ(renamed.Replace(folder.Path("a")), std::errc::io_error);
    s_Disk = Disk::Own;
}

// Or a card that is pulled out in between has neither.
TEST(UnfinishedFile, KeepsWhatItReplacesOnACardUntilItIsThere) {
    s_Disk = Disk::Card;
    const TempFolder folder;
    std::ofstream(folder.Path("a")) << "older";
    UnfinishedFile file(folder.Path());
    Write(file, "newer");
    const int watch = inotify_init1(IN_NONBLOCK);
    inotify_add_watch(watch, folder.Path("a").c_str(), IN_DELETE_SELF);
    inotify_add_watch(watch, folder.Path().c_str(), IN_CLOSE_NOWRITE);  // by who has waited for the new one
    EXPECT_EQ(file.Replace(folder.Path("a")), std::error_code());
    alignas(inotify_event) char event[sizeof(inotify_event) + NAME_MAX + 1] = {};
    EXPECT_GT(read(watch, event, sizeof event), 0);
    EXPECT_EQ(reinterpret_cast<const inotify_event*>(event)->mask, IN_CLOSE_NOWRITE);
    close(watch);
    s_Disk = Disk::Own;
}

}  // namespace
