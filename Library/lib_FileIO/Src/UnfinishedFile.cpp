#include "Library/lib_FileIO/Src/UnfinishedFile.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/sendfile.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <random>

#include "Library/lib_FileIO/Src/WaitForDisk.h"

static std::error_code LastError() { return {errno, std::generic_category()}; }

// Of several computers, too: their processes may have the same numbers.
static std::string NameOfNobody(const std::string& folder) {
    return folder + "/vrf-" + std::to_string(std::random_device()()) + ".unfinished";
}

static int MakeFile(const std::string& path, int flags) { return open(path.c_str(), flags | O_RDWR | O_CLOEXEC, 0666); }

static auto FileSystemOf(const std::string& path) {
    struct statfs disk;
    return statfs(path.c_str(), &disk) == 0 ? disk.f_type : 0;
}

// Newer systems make files without names there, too. But some servers never give them one, and what is renamed is
// deleted when it is closed.
static bool IsWindowsShare(const std::string& folder) {
    const auto system = FileSystemOf(folder);
    return system == SMB2_SUPER_MAGIC || system == CIFS_SUPER_MAGIC;
}

// FAT frees what is replaced before it writes where the new file lies: a card that is pulled out in between would have
// neither. What is open isn't freed. Other file systems don't need that, and NFS would replace it in two steps.
static int HoldOnFAT(const std::string& path) {
    return FileSystemOf(path) == MSDOS_SUPER_MAGIC ? open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC) : -1;
}

UnfinishedFile::UnfinishedFile(const std::string& folder) : m_sFolder(folder.empty() ? "." : folder) {}

UnfinishedFile::~UnfinishedFile() {
    if (m_iFile >= 0) close(m_iFile);
    if (!IsNameless()) unlink(m_sName.c_str());
}

int UnfinishedFile::Make() {
    if (!IsWindowsShare(m_sFolder)) m_iFile = MakeFile(m_sFolder, O_TMPFILE);
    if (m_iFile < 0) {
        std::string name = NameOfNobody(m_sFolder);
        m_iFile = MakeFile(name, O_CREAT | O_EXCL);
        if (m_iFile < 0) return -1;
        m_sName.swap(name);
    }
    return fcntl(m_iFile, F_DUPFD_CLOEXEC, 0);
}

// Gives a file without a name its first one. Whoever does waits for the disk again: some file systems keep nothing of a
// file without a name, and after a power cut it would be empty.
bool UnfinishedFile::Link(const std::string& path) const {
    const std::string file = "/proc/thread-self/fd/" + std::to_string(m_iFile);
    return linkat(AT_FDCWD, file.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

// Programs that watch a folder take what was moved there or what its writer has closed. This writer had no name.
static void CloseForWatchers(const std::string& path) {
    const int file = open(path.c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file >= 0) close(file);
}

static std::error_code Copy(int from, int to) {
    off_t position = 0;
    ssize_t count = 1;
    while (count > 0) count = sendfile(to, from, &position, 1 << 30);
    return count < 0 ? LastError() : WaitForDisk(to);
}

// One that nobody else gives. Some sandboxes make files without names and never let them have one: there a copy has it.
std::error_code UnfinishedFile::TakeName() {
    std::string name = NameOfNobody(m_sFolder);
    if (!Link(name)) {
        const int copy = MakeFile(name, O_CREAT | O_EXCL);
        if (copy < 0) return LastError();
        const std::error_code error = Copy(m_iFile, copy);
        close(copy);
        if (error) {
            unlink(name.c_str());
            return error;
        }
    }
    m_sName.swap(name);
    return WaitForDisk(m_iFile);
}

std::error_code UnfinishedFile::MoveTo(const std::string& path) {
    if (IsNameless()) {
        if (Link(path)) {
            const std::error_code error = WaitForDisk(m_iFile);
            if (error) {
                unlink(path.c_str());
                return error;
            }
            CloseForWatchers(path);
            return WaitForName(path);
        }
        if (errno == EEXIST) return LastError();
        if (const std::error_code error = TakeName()) return error;
    }
    // Not all of these file systems can move without replacing: an empty file keeps the name free of others.
    const int placeholder = MakeFile(path, O_CREAT | O_EXCL);
    if (placeholder < 0) return LastError();
    close(placeholder);
    const std::error_code error = Rename(path);
    // A server that restarts may have moved it and yet answer that it isn't there.
    if (!IsNameless() && error != std::errc::no_such_file_or_directory) unlink(path.c_str());
    return error;
}

std::error_code UnfinishedFile::Replace(const std::string& path) {
    if (IsNameless()) {
        // Where there is nothing to replace, it needs no other name, which would stay if the process ended just then.
        const std::error_code moved = MoveTo(path);
        if (moved != std::errc::file_exists) return moved;
    }
    if (IsNameless()) {
        if (const std::error_code error = TakeName()) return error;
    }
    return Rename(path);
}

std::error_code UnfinishedFile::Rename(const std::string& path) {
    const int replaced = HoldOnFAT(path);
    const bool isMoved = rename(m_sName.c_str(), path.c_str()) == 0;
    const std::error_code error = isMoved ? WaitForName(path) : LastError();
    if (isMoved) m_sName.clear();
    if (replaced >= 0) close(replaced);
    return error;
}
