#include "Library/lib_FileIO/Src/WaitForDisk.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

static std::error_code Sync(int file) {
    while (fsync(file) != 0) {
        if (errno != EINTR) return {errno, std::generic_category()};
    }
    return {};
}

std::error_code WaitForDisk(int file) {
    const std::error_code error = Sync(file);
    const bool hasNoDisk = error.value() == EINVAL || error.value() == ENOTSUP;
    return hasNoDisk ? std::error_code() : error;
}

static std::error_code WaitForPath(const std::string& path, int flags) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | flags);
    if (file < 0) return {};  // who may write into a folder may not always read it
    const std::error_code error = Sync(file);
    close(file);
    // Many file systems cannot do this for folders, and each says so in its own way.
    const bool hasFailed = error.value() == EIO || error.value() == ENOSPC || error.value() == EDQUOT;
    return hasFailed ? error : std::error_code();
}

std::error_code WaitForName(const std::string& path) {
    // FAT keeps with the name where the file lies, but writes that with the file: until then the name leads to nothing.
    if (const std::error_code error = WaitForPath(path, O_NONBLOCK)) return error;
    const std::string folder = std::filesystem::path(path).parent_path();
    return WaitForPath(folder.empty() ? "." : folder, O_DIRECTORY);
}
