/*
 * Lets FFileSpace work on a Linux file system through paths of encoded names, the first of which
 * is a volume: the root directory under a fixed name, or a folder below m_Volumes. ToNative and
 * ConvertNativeToPath translate between these paths and native ones. The disk object hands out
 * folder handles, and these hand out file handles; the empty path leads to a folder that lists the
 * volumes. Names are decoded and tested before they reach the disk, and a link is not opened as a
 * file or folder. A file handle reads and writes at its own m_Position, not at the descriptor's
 * offset.
 */
#include "huffcodec/SCDiskMac.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/sysmacros.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <vector>

#include "Library/lib_FileIO/Src/WaitForDisk.h"

namespace fs = std::filesystem;

namespace {

// The root directory goes by this name. A folder of the same name below m_Volumes can only be
// reached through the root.
constexpr char kStartUpVolume[] = "System";

// Throws fs::filesystem_error for text that is no UTF-16.
fs::path ToPath(const FUnicodeStr& text) {
    const unsigned short* units = text;
    return std::u16string(units, units + text.StrLen());
}

FUnicodeStr ToText(const fs::path& path) {
    FUnicodeStr text;
    for (char16_t unit : path.u16string()) text.Append(unit);
    return text;
}

// The name behind an encoded one; empty when no single item of a folder can be meant.
fs::path DecodeName(const unsigned short* encoded) {
    FUnicodeStr text;
    FFileSpace::URLDecode(encoded, text);
    try {
        // The test comes after decoding, because an encoded slash or encoded dots would otherwise
        // get past it and lead out of the folder.
        const fs::path name = ToPath(text);
        return name == "." || name == ".." || name.native().find('/') != std::string::npos ? fs::path() : name;
    } catch (const fs::filesystem_error&) {
        return {};
    }
}

FUnicodeStr EncodeName(const fs::path& name) {
    FUnicodeStr encoded;
    for (unsigned short unit : name.u16string()) {
        FUnicodeStr code = "%0025";  // left alone by most character sets, "%0041" in a name would be read as "A"
        // Units are encoded one by one, so that '%' alone keeps the preset code.
        if (unit != '%') FFileSpace::URLEncode(FUnicodeStr(&unit, &unit), code);
        encoded += code;
    }
    return encoded;
}

fs::file_type TypeOf(const fs::path& path) {
    std::error_code error;
    // A link is reported as a link, so it is neither a folder nor a regular file to the callers.
    // An empty path, which stands for a refused name, counts as not found.
    return fs::symlink_status(path, error).type();
}
bool IsFolder(const fs::path& path) { return TypeOf(path) == fs::file_type::directory; }

// Appends what is of this type. Names that are no text cannot be told.
void FindNames(const fs::path& folder, fs::file_type type, FArray<FUnicodeStr>& names) {
    std::error_code error;
    for (fs::directory_iterator item(folder, error); !error && item != fs::directory_iterator();
         item.increment(error)) {
        // Caught for each item, so that one unreadable name does not end the list. An error of the
        // iteration does end it, and what was found until then stays.
        try {
            if (TypeOf(item->path()) == type) names.Add(EncodeName(item->path().filename()));
        } catch (const fs::filesystem_error&) {
        }
    }
}

FUnicodeStr URLOf(const fs::path& path) {
    FUnicodeStr url;
    FFileSpace::ConvertNativeToURL(ToText(path), url);
    if (IsFolder(path)) url += "/";
    return url;
}

constexpr mode_t kWritable = S_IWUSR | S_IWGRP | S_IWOTH;
bool MayWrite(const fs::path& path) {
    struct stat status = {};
    // A file without any write bit counts as protected even for root, whom faccessat would let
    // through: 0444 & 0222 is 0. AT_EACCESS asks for the effective user, the one that open goes
    // by.
    return stat(path.c_str(), &status) == 0 && status.st_mode & kWritable &&
           faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0;
}

// Pictures that somebody protected stay, and stay where they are.
void RequireUnprotected(const fs::path& path, const std::string& name) {
    if (TypeOf(path) == fs::file_type::not_found) throw FExceptionFileNotFound(name.c_str());
    if (!MayWrite(path)) throw FExceptionReadOnly(name.c_str());
}

void ThrowIfRefused(int error, const std::string& name) {
    // Other errors come back to the caller, who has to deal with them.
    if (error == EACCES || error == EPERM || error == EROFS) throw FExceptionReadOnly(name.c_str());
}

// Runs the desktop's helper without a shell, and answers its exit status, or -1.
int RunGio(const char* command, const fs::path& path) {
    char* const arguments[] = {const_cast<char*>("gio"), const_cast<char*>(command), const_cast<char*>(path.c_str()),
                               nullptr};
    pid_t process;
    int status;
    if (posix_spawnp(&process, "gio", nullptr, nullptr, arguments, environ) != 0) return -1;
    // A signal may interrupt the wait. Without another try the child would not be reaped and its
    // status would be lost.
    while (waitpid(process, &status, 0) < 0) {
        if (errno != EINTR) return -1;
    }
    // A child that was ended by a signal has no exit status. It gives -1, which callers treat like
    // any other failure.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

}  // namespace

// May be called repeatedly and from several threads: the lock makes the look-up and the
// registration one step, and a scheme that is already known is left as it is.
void RegisterStorageClassDisk() {
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    // Goes away with the static objects and then removes every storage class, not just this one.
    static const struct AtUnload {
        ~AtUnload() { FFileSpace::UnRegisterAllStorageClasses(); }
    } atUnload;
    FUnicodeStr path, scheme = "disk";
    if (!FFileSpace::GetSCFromURL(scheme, path)) FFileSpace::RegisterStorageClass(scheme, new FSCDiskMac);
}

// Links are resolved here because ToNative compares its result with the canonical form. With a
// link in m_Volumes it would refuse every volume below.
FSCDiskMac::FSCDiskMac(const fs::path& volumes) : m_Volumes(fs::weakly_canonical(volumes)) {}

// Empty when the path names no place on a volume that is there.
fs::path FSCDiskMac::ToNative(const unsigned short* path) const {
    FArray<FUnicodeStr> parts;
    PathSplit(path, parts, FUnicodeStr("/"));
    fs::path native;
    // The first name selects the volume, the others are appended. With "/media" as m_Volumes,
    // "System/home/x" becomes "/home/x", and "stick/a" becomes "/media/stick/a", provided that
    // "/media/stick" is a folder and not a link.
    for (const FUnicodeStr& part : parts) {
        if (part.IsEmpty()) continue;
        const fs::path name = DecodeName(part);
        if (name.empty()) return {};
        if (!native.empty()) {
            native /= name;
        } else if (name == kStartUpVolume) {
            native = "/";
        } else if (native = m_Volumes / name; !IsFolder(native)) {
            return {};
        }
    }
    std::error_code error;
    // Only the part that exists is resolved, so the path of something yet to be created passes,
    // too.
    return fs::weakly_canonical(native, error) == native ? native : fs::path();  // links may lead anywhere
}

bool FSCDiskMac::ConvertPathToNative(const unsigned short* path, FUnicodeStr& native) const {
    fs::path result = ToNative(path);
    if (result.parent_path() == m_Volumes && IsFolder(result)) result /= "";  // a volume ends like the root
    native = ToText(result);
    return !result.empty();
}

bool FSCDiskMac::ConvertNativeToPath(const unsigned short* native, FUnicodeStr& path) const {
    path.Empty();
    try {
        // Unlike in ToNative, links are resolved here and not refused, so the answer names the
        // place they lead to.
        const fs::path full = fs::weakly_canonical(fs::absolute(ToPath(native)));
        fs::path onVolume = full.lexically_relative(m_Volumes);
        // What is not inside a volume folder belongs to the start-up volume. With "/media" as
        // m_Volumes, "/media/stick/a" gives "stick/a", but "/home/u" is "../home/u" from there and
        // gives "System/home/u".
        if (const fs::path first = *onVolume.begin();
            first == "." || first == ".." || first == kStartUpVolume || !IsFolder(m_Volumes / first)) {
            onVolume = fs::path(kStartUpVolume) / full.relative_path();
        }
        for (const fs::path& name : onVolume) {
            // The root directory has an empty relative path, and joining that leaves an empty last
            // element. Passing over it gives "System" without a slash behind it.
            if (name.empty()) continue;
            if (!path.IsEmpty()) path += "/";
            path += EncodeName(name);
        }
        return true;
    } catch (const fs::filesystem_error&) {
        return false;
    }
}

// For a regular file this answers the folder around it and puts the file's encoded name into
// `name`; for a folder `name` stays empty. Callers tell the two apart by that. Null means that the
// path leads to neither. The caller owns the handle.
FIFolder* FSCDiskMac::CreateFolderHandle(const unsigned short* path, FUnicodeStr& name, bool create) {
    name.Empty();
    if (FUnicodeStr::StrLen(path) == 0) return new FSCVolEnumFolderMac(m_Volumes);
    const fs::path native = ToNative(path);
    std::error_code error;
    if (native.empty() || FUnicodeStr(path).Contains(":")) return nullptr;
    // The error can be ignored, as the next line looks whether the folder is there.
    if (create) fs::create_directories(native, error);
    if (IsFolder(native)) return new FSCFolderMac(native);
    if (TypeOf(native) != fs::file_type::regular) return nullptr;
    name = EncodeName(native.filename());
    return new FSCFolderMac(native.parent_path());
}

FIFile* FSCDiskMac::CreateFileHandle(const unsigned short* path, FIFile::OpenMode mode) {
    FArray<FUnicodeStr> parts;
    PathSplit(path, parts, FUnicodeStr("/"));
    if (parts.GetSize() == 0) return nullptr;
    const FUnicodeStr fileName = parts[static_cast<int>(parts.GetSize()) - 1];
    parts.RemoveAt(parts.GetSize() - 1);
    FUnicodeStr folderPath, notAFolder;
    PathJoin(parts, folderPath, FUnicodeStr("/"));
    // The folder is not created on the way. If notAFolder is filled, the path runs through a
    // regular file as if it were a folder, and there is nothing to open.
    const FIFolderPtr folder(CreateFolderHandle(folderPath, notAFolder, false));
    return folder && notAFolder.IsEmpty() ? folder->CreateFileHandle(fileName, mode) : nullptr;
}

static fs::path StandardFolder(FFileSpace::StandardFolderType type) {
    std::error_code error;
    const char* variable = getenv("HOME");
    // Without HOME the folders of the user are looked for below the root.
    const fs::path home = variable ? variable : "/";
    switch (type) {
        case FFileSpace::ApplicationFolder:
            // This link leads to the program that is running.
            return fs::read_symlink("/proc/self/exe", error).parent_path();
        case FFileSpace::PreferencesFolder:
            fs::create_directories(home / ".config", error);
            return home / ".config";
        case FFileSpace::TemporaryFolder:
            return fs::temp_directory_path(error);
        case FFileSpace::SystemFolder:
            return "/usr";
        case FFileSpace::ExtensionsFolder:
            return "/usr/lib";
        case FFileSpace::DocumentsFolder:
            return home / "Documents";
        case FFileSpace::ApplicationsFolder:
            return "/usr/bin";
    }
    return {};
}

bool FSCDiskMac::GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const {
    url.Empty();
    std::error_code error;
    // canonical fails for what does not exist, so a missing folder, or a type without one, leaves
    // the URL empty and answers false. Resolving links also makes the result a path that ToNative
    // accepts.
    const fs::path folder = fs::canonical(StandardFolder(type), error);
    if (!error && IsFolder(folder)) url = URLOf(folder);
    return !url.IsEmpty();
}

void FSCDiskMac::Launch(const unsigned short* path, const unsigned short*) const {
    const fs::path native = ToNative(path);
    const FUnicodeStr text(path);
    // A path that ToNative refuses is empty and ends here as well, so the helper is not started
    // without a target. MoveToTrash does the same.
    if (TypeOf(native) == fs::file_type::not_found) {
        throw FExceptionFileNotFound(FString("FSCDiskMac::Launch: '%s'", text.GetASCIIString()));
    }
    // The status is the exit status of gio, or -1 when it could not be started or did not end by
    // itself.
    if (const int status = RunGio("open", native)) {
        throw FExceptionLaunchFailed(
            FString("FSCDiskMac::Launch: LSOpenFSRef(%s) returned %d", text.GetASCIIString(), status));
    }
}

void FSCDiskMac::MoveToTrash(const unsigned short* path) const {
    const fs::path native = ToNative(path);
    if (TypeOf(native) == fs::file_type::not_found) {
        throw FExceptionFileNotFound(FString("FSCDiskMac::MoveToTrash(%s)", FUnicodeStr(path).GetASCIIString()));
    }
    if (RunGio("trash", native) != 0) throw FExceptionFileIO("FSCDiskMac::MoveToTrash: move failed.");
}

// Rests on CreateFolderHandle, so only folders and regular files exist here; a link or a device
// does not. The empty path counts as a folder, that of the volumes.
bool FSCDiskMac::Exists(const unsigned short* path, bool* isFolder) {
    FUnicodeStr fileName;
    const FIFolderPtr folder(CreateFolderHandle(path, fileName, false));
    if (isFolder) *isFolder = folder && fileName.IsEmpty();
    return folder != nullptr;
}

// Empty for a name that leads elsewhere.
fs::path FSCFolderMac::PathOf(const unsigned short* name) const {
    const fs::path decoded = DecodeName(name);
    // A refused name must not be joined: an empty one would give the folder itself, and
    // DeleteFolder would then aim at it.
    return decoded.empty() ? decoded : m_Path / decoded;
}

FIFolder* FSCFolderMac::CreateFolderHandle(const unsigned short* name, bool) {
    const fs::path path = PathOf(name);
    return IsFolder(path) ? new FSCFolderMac(path) : nullptr;
}

FIFile* FSCFolderMac::CreateFileHandle(const unsigned short* name, FIFile::OpenMode mode) {
    // A file that cannot be opened becomes null, also for a refused name, whose empty path open
    // does not find. Other exceptions pass through.
    try {
        return new FSCFileMac(PathOf(name), mode);
    } catch (const FExceptionFileOpen&) {
        return nullptr;
    }
}

void FSCFolderMac::FindFiles(FArray<FUnicodeStr>& names) { FindNames(m_Path, fs::file_type::regular, names); }
void FSCFolderMac::FindFolders(FArray<FUnicodeStr>& names) { FindNames(m_Path, fs::file_type::directory, names); }

void FSCFolderMac::Rename(const unsigned short* oldName, const unsigned short* newName) {
    const fs::path from = PathOf(oldName), to = PathOf(newName);
    const std::string why = FUnicodeStr(newName).GetASCIIString();
    RequireUnprotected(from, FUnicodeStr(oldName).GetASCIIString());
    // rename would silently replace an existing file, so the target is looked up first. A refused
    // new name gives an empty path, which passes here but makes rename fail.
    if (TypeOf(to) != fs::file_type::not_found) throw FExceptionFileIO(why.c_str());
    if (rename(from.c_str(), to.c_str()) == 0) return;
    // Kept at once, since later calls may change errno.
    const int error = errno;
    ThrowIfRefused(error, why);
    if (error == EBUSY) throw FExceptionFileInUse(why.c_str());
    throw FExceptionFileIO(why.c_str());
}

bool FSCFolderMac::DeleteFile(const unsigned short* name) {
    const fs::path file = PathOf(name);
    const std::string why = FUnicodeStr(name).GetASCIIString();
    // unlink asks for the right to write to the folder, not to the file, so without this test a
    // protected file would be deleted.
    RequireUnprotected(file, why);
    if (unlink(file.c_str()) == 0) return true;
    ThrowIfRefused(errno, why);
    return false;
}

void FSCFolderMac::DeleteFolder(const unsigned short* name, FolderDeleteMode) {
    // rmdir takes only empty folders, whatever mode is asked for. Anything inside makes it fail
    // and throw.
    if (rmdir(PathOf(name).c_str()) != 0) throw FExceptionFileIO(FUnicodeStr(name).GetASCIIString());
}

FUnicodeStr FSCFolderMac::GetURL() const { return URLOf(m_Path); }
FUnicodeStr FSCFolderMac::GetParentURL() const { return URLOf(m_Path.parent_path()); }

long long FSCFolderMac::GetSpaceFree() const {
    std::error_code error;
    // When space fails it sets its values to the largest number, which the cast turns into -1.
    return IsReadOnly() ? 0 : static_cast<long long>(fs::space(m_Path, error).available);
}

// To add or remove items takes the right to search the folder as well as to write to it. A folder
// that is gone counts as read-only, too.
bool FSCFolderMac::IsReadOnly() const { return faccessat(AT_FDCWD, m_Path.c_str(), W_OK | X_OK, AT_EACCESS) != 0; }

bool FSCFolderMac::GetFolderAttribs(FolderAttribs* attribs) {
    const bool isBundle = FUnicodeStr::StrICmp(ToText(m_Path.extension()), ".app") == 0;
    // Only these two flags are set anew; the caller's other bits stay.
    attribs->flags &= static_cast<unsigned char>(~(FolderAttribs::ReadOnly | FolderAttribs::Bundle));
    if (IsReadOnly()) attribs->flags |= FolderAttribs::ReadOnly;
    if (isBundle) attribs->flags |= FolderAttribs::Bundle;
    return true;
}

// Answers 1 when the folder cannot be queried, 4 for a network file system, 2 for a removable disk
// and 3 for the rest.
int FSCFolderMac::GetDriveType() const {
    struct statfs system = {};
    struct stat status = {};
    if (statfs(m_Path.c_str(), &system) != 0 || stat(m_Path.c_str(), &status) != 0) return 1;
    for (uint32_t network : {0x6969u /* NFS */, 0xFF534D42u /* CIFS */, 0xFE534D42u /* SMB2 */, 0x517Bu /* SMB */}) {
        // The cast drops a sign extension that f_type may carry, as two of the numbers have their
        // top bit set.
        if (static_cast<uint32_t>(system.f_type) == network) return 4;
    }
    const std::string device =
        "/sys/dev/block/" + std::to_string(major(status.st_dev)) + ":" + std::to_string(minor(status.st_dev));
    // For device 8:1, a partition, "/sys/dev/block/8:1" is a link to its directory, and ".." from
    // there is the directory of the whole disk. A file that is missing reads as the end, not as
    // '1'.
    for (const char* file : {"/removable", "/../removable"}) {  // of the disk, and of a partition's disk
        if (std::ifstream(device + file).get() == '1') return 2;
    }
    return 3;
}

bool FSCFolderMac::Exists(const unsigned short* name, bool* isFolder) {
    // Here everything but a missing item exists, links and pipes included, unlike in
    // FSCDiskMac::Exists.
    const fs::file_type type = TypeOf(PathOf(name));
    if (isFolder) *isFolder = type == fs::file_type::directory;
    return type != fs::file_type::not_found;
}

FIFolder* FSCVolEnumFolderMac::CreateFolderHandle(const unsigned short* name, bool) {
    FUnicodeStr unused;
    // The name of a volume is a path of one part, so the disk's own rules decide what is a volume.
    // An empty name is caught first, as the disk would answer it with the list of volumes again.
    return FUnicodeStr::StrLen(name) ? FSCDiskMac(m_Volumes).CreateFolderHandle(name, unused, false) : nullptr;
}

void FSCVolEnumFolderMac::FindFolders(FArray<FUnicodeStr>& names) {
    names.Add(kStartUpVolume);
    FindNames(m_Volumes, fs::file_type::directory, names);
}

void FSCVolEnumFolderMac::Rename(const unsigned short*, const unsigned short* newName) {
    // Volumes can be neither renamed nor deleted, so this and DeleteFolder do nothing but throw.
    throw FExceptionFileIO(FUnicodeStr(newName).GetASCIIString());
}

void FSCVolEnumFolderMac::DeleteFolder(const unsigned short* name, FolderDeleteMode) {
    throw FExceptionFileIO(FUnicodeStr(name).GetASCIIString());
}

FSCFileMac::Descriptor::~Descriptor() {
    // As a member this also closes the file when the constructor of FSCFileMac throws after
    // opening it. The number is negative when open failed.
    if (number >= 0) close(number);
}

static int OpenFlags(FIFile::OpenMode mode) {
    // O_NOFOLLOW makes open fail if the last name is a link, and O_CLOEXEC keeps the descriptor
    // from programs started meanwhile, such as gio.
    constexpr int kCommon = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;  // nobody may ever write into a pipe
    if (!(mode & FIFile::ForWriting)) return kCommon | O_RDONLY;
    // O_TRUNC is left out on purpose of order: the constructor empties the file only once it knows
    // that it is a regular one and not to be appended to.
    return kCommon | O_RDWR | O_CREAT | (mode & FIFile::OnlyNew ? O_EXCL : 0);
}

FSCFileMac::FSCFileMac(const fs::path& path, OpenMode mode)
    : m_Path(path), m_File{open(path.c_str(), OpenFlags(mode), 0666)} {
    struct stat status = {};
    // One test for two cases: fstat also fails on the -1 of a failed open. It has to stand before
    // ftruncate, so that nothing but a regular file is changed.
    if (fstat(m_File.number, &status) != 0 || !S_ISREG(status.st_mode)) throw FExceptionFileOpen(path.c_str());
    if (!(mode & ForWriting)) return;
    if (mode & Appending) {
        m_Position = status.st_size;
    } else if (ftruncate(m_File.number, 0) != 0) {
        throw FExceptionFileOpen(path.c_str());
    }
}

// Takes over a descriptor that is already open and closes it in the end.
FSCFileMac::FSCFileMac(int file, const fs::path& path) : m_Path(path), m_File{file} {
    if (file < 0) throw FExceptionFileOpen(path.c_str());
}

bool FSCFileMac::ReadLine(FUnicodeStr& line, bool withEnd) {
    line.Empty();
    unsigned char mark[2] = {};
    // The mark is read from the start of the file on every call, without moving m_Position. FF FE
    // means that the low byte comes first, FE FF the high one; any other file is read byte by
    // byte.
    if (pread(m_File.number, mark, 2, 0) < 0) return false;
    const bool isLittle = mark[0] == 0xFF && mark[1] == 0xFE, isWide = isLittle || (mark[0] == 0xFE && mark[1] == 0xFF);
    // Steps over the mark on the first line and changes nothing later on.
    if (isWide) m_Position = std::max<off_t>(m_Position, 2);
    auto next = [&] {
        unsigned char bytes[2];
        // Units are ints from 0 up, so that -1 can tell the end. Half a unit at the end of a wide
        // file counts as the end, too.
        if (!isWide) return ReadUpTo(bytes, 1) == 1 ? static_cast<int>(bytes[0]) : -1;
        if (ReadUpTo(bytes, 2) < 2) return -1;
        return isLittle ? bytes[0] | bytes[1] << 8 : bytes[0] << 8 | bytes[1];
    };
    int unit = next();
    for (; unit >= 0 && unit != '\r' && unit != '\n'; unit = next()) {
        // Bytes are widened with their sign, as everywhere.
        line.Append(static_cast<unsigned short>(isWide ? unit : static_cast<signed char>(unit)));
    }
    // A last line without an end still counts; false means that nothing was left. An empty line
    // with an end gives true.
    if (unit < 0) return !line.IsEmpty();
    if (withEnd) line.Append(static_cast<unsigned short>(unit));
    // "\r\n" is one end, but '\r' may also stand alone. In "a\rb" the look ahead takes the 'b', so
    // the position goes back behind the '\r'.
    if (const off_t end = m_Position; unit == '\r') {
        if (next() != '\n') {
            m_Position = end;
        } else if (withEnd) {
            line.Append('\n');
        }
    }
    return true;
}

void FSCFileMac::Read(volatile void* buffer, unsigned long long count) {
    // What could be read is in the buffer by then, and m_Position has moved behind it.
    if (ReadUpTo(buffer, count) < count) throw FExceptionEOF(m_Path.c_str());
}

unsigned long long FSCFileMac::ReadUpTo(volatile void* buffer, unsigned long long count) {
    char* to = static_cast<char*>(const_cast<void*>(buffer));
    unsigned long long done = 0;
    while (done < count) {
        // pread may deliver less than asked for, so this repeats until the count is reached or 0
        // tells the end of the file.
        const ssize_t read = pread(m_File.number, to + done, count - done, m_Position);
        if (read < 0) throw FExceptionFileRead(m_Path.c_str());
        if (read == 0) break;
        done += static_cast<unsigned long long>(read);
        m_Position += read;
    }
    return done;
}

long long FSCFileMac::Write(const void* data, unsigned long long count) {
    const char* from = static_cast<const char*>(data);
    while (count > 0) {
        const ssize_t written = pwrite(m_File.number, from, count, m_Position);
        // Failure is answered with -1, not thrown. What was written before it stays in the file,
        // and m_Position stands behind it.
        if (written <= 0) return -1;
        from += written;
        count -= static_cast<unsigned long long>(written);
        m_Position += written;
    }
    return 0;
}

void FSCFileMac::Flush() {
    if (WaitForDisk(m_File.number)) throw FExceptionFileIO(m_Path.c_str());
}

void FSCFileMac::SetFileSize(unsigned long long size) {
    // A larger size is filled up with zeros. m_Position stays where it is, even if the file now
    // ends before it.
    if (ftruncate(m_File.number, static_cast<off_t>(size)) != 0) throw FExceptionFileIO(m_Path.c_str());
}

unsigned long long FSCFileMac::GetFileSize() {
    struct stat status = {};
    if (fstat(m_File.number, &status) != 0) throw FExceptionFileIO(m_Path.c_str());
    return static_cast<unsigned long long>(status.st_size);
}

FUnicodeStr FSCFileMac::GetURL() { return URLOf(m_Path); }

void FSCFileMac::GetFileAttribs(FileAttribs* attribs) {
    struct statx status = {};
    // statx is used because stat does not tell when a file was created. The empty name with
    // AT_EMPTY_PATH asks about the open file itself. On failure the caller's values stay
    // untouched.
    if (statx(m_File.number, "", AT_EMPTY_PATH, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) return;
    attribs->flags &= static_cast<unsigned char>(~FileAttribs::ReadOnly);
    if (!MayWrite(m_Path)) attribs->flags |= FileAttribs::ReadOnly;
    // Not every file system keeps the time of creation; the mask tells, and the time of the last
    // change takes its place.
    const auto& created = status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime;
    attribs->modified = static_cast<uint32_t>(status.stx_mtime.tv_sec);
    attribs->created = static_cast<uint32_t>(created.tv_sec);
    attribs->accessed = static_cast<uint32_t>(status.stx_atime.tv_sec);
}

void FSCFileMac::SetFileAttribs(FileAttribs* attribs) {
    struct stat status = {};
    if (fstat(m_File.number, &status) != 0) return;
    const bool isProtected = attribs->flags & FileAttribs::ReadOnly;
    // Protecting removes the write bits of everybody, as MayWrite expects, but lifting it gives
    // back only the owner's: 0664 becomes 0444 and then 0644.
    const mode_t mode = isProtected ? status.st_mode & ~kWritable : status.st_mode | S_IWUSR;
    if (fchmod(m_File.number, mode & 07777) != 0) throw FExceptionFileIO(m_Path.c_str());
}

bool FSCFileMac::CopyFileBegin(FUnicodeStr destinationURL, long long* totalSize, long long chunkSize) {
    FUnicodeStr native;
    FFileSpace::ConvertURLToNative(destinationURL, native);
    const fs::path copy = ToPath(native);
    std::error_code error;
    // Compares the files and not their names, so another hard link to this file is found as well.
    // A target that does not exist yet is not equal.
    if (fs::equivalent(copy, m_Path, error)) return false;  // it would be emptied first
    if (!FCopyableFile::CopyFileBegin(destinationURL, totalSize, chunkSize)) return false;
    // Kept for CopyFileEnd, which works on the finished copy by its path.
    m_Copy = copy;
    return true;
}

long long FSCFileMac::CopyFileCopyChunk(long long count) {
    const off_t before = m_Position;
    if (FCopyableFile::CopyFileCopyChunk(count) != 0) throw FExceptionFileIO(m_Copy.c_str());
    // The base class answers only success, so the size of the chunk is taken from how far
    // m_Position has moved.
    return m_Position - before;
}

void FSCFileMac::CopyFileEnd() {
    // The base class has to finish first, since writing to the copy afterwards would renew the
    // time set below.
    FCopyableFile::CopyFileEnd();
    struct stat status = {};
    if (fstat(m_File.number, &status) != 0) return;
    // utimensat expects the access time first, then that of the last change. If it or the
    // permissions fail, the copy still stands, only without them.
    const timespec times[] = {status.st_atim, status.st_mtim};
    utimensat(AT_FDCWD, m_Copy.c_str(), times, AT_SYMLINK_NOFOLLOW);
    std::error_code ignored;
    fs::permissions(m_Copy, static_cast<fs::perms>(status.st_mode & 0777), ignored);
}
