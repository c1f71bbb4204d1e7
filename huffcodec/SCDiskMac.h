#pragma once

#include <sys/types.h>

#include <filesystem>

#include "BuildSettings.h"
#include "Library/lib_FileSpace/Src/FCopyableFile.h"
#include "Library/lib_FileSpace/Src/FIStorageClass.h"
#include "Library/lib_FileSpace/Src/FSCEnumFolder.h"

// The file space's way to the disks of this machine. It serves the JPEG files of this library; raw files and
// calibration data are read without it. It is made for POSIX systems, whatever its names say.
//
// A path begins with the name of a volume: "System" is the start-up volume, whose root is "/", the others are the
// folders in VOLUMES_FOLDER. A name in it is an encoded part of a URL. Paths lead down from there and nowhere else:
// names that mean another folder are refused, and links are not followed. Native paths may have links; they are
// resolved when they become URLs.

class FExceptionReadOnly : public FExceptionFileOpen {
public:
    using FExceptionFileOpen::FExceptionFileOpen;
    const char* What() const override { return "File or path is read-only"; }
};

class FExceptionFileInUse : public FExceptionReadOnly {
public:
    using FExceptionReadOnly::FExceptionReadOnly;
    const char* What() const override { return "File read-only because it's in use"; }
};

class FExceptionLaunchFailed : public FException {
public:
    using FException::FException;
    const char* What() const override { return "Application Launch Failed"; }
};

// Makes "disk" URLs work in this library. Any number of calls, from any thread.
void RegisterStorageClassDisk();

class FSCDiskMac : public FIStorageClass {
public:
    explicit FSCDiskMac(const std::filesystem::path& volumes = VOLUMES_FOLDER);

    FIFile* CreateFileHandle(const unsigned short* path, FIFile::OpenMode mode) override;
    // An empty path gives the folder of all volumes.
    FIFolder* CreateFolderHandle(const unsigned short* path, FUnicodeStr& name, bool create) override;
    bool GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const override;
    bool ConvertPathToNative(const unsigned short* path, FUnicodeStr& native) const override;
    bool ConvertNativeToPath(const unsigned short* native, FUnicodeStr& path) const override;
    const unsigned short* GetName() const override { return m_Name; }
    const unsigned short* GetDescription() const override { return m_Description; }
    // Opens the item with its application, or moves it to the trash, through the desktop's program "gio".
    void Launch(const unsigned short* path, const unsigned short* arguments) const override;
    void MoveToTrash(const unsigned short* path) const override;
    bool Exists(const unsigned short* path, bool* isFolder) override;

private:
    std::filesystem::path ToNative(const unsigned short* path) const;

    std::filesystem::path m_Volumes;
    FUnicodeStr m_Name = "disk";
    FUnicodeStr m_Description = "physical disks attached to the system";
};

class FSCFolderMac : public FIFolder {
public:
    explicit FSCFolderMac(const std::filesystem::path& path) : m_Path(path) {}

    void Close() override { delete this; }
    FIFolder* CreateFolderHandle(const unsigned short* name, bool create) override;  // never makes one
    FIFile* CreateFileHandle(const unsigned short* name, FIFile::OpenMode mode) override;
    void FindFiles(FArray<FUnicodeStr>& names) override;
    void FindFolders(FArray<FUnicodeStr>& names) override;
    // Neither replaces nor removes what is missing or protected: they throw FExceptionFileNotFound, FExceptionReadOnly
    // or another FExceptionFileIO.
    void Rename(const unsigned short* oldName, const unsigned short* newName) override;
    bool DeleteFile(const unsigned short* name) override;
    void DeleteFolder(const unsigned short* name, FolderDeleteMode mode) override;  // an empty one
    FUnicodeStr GetURL() const override;
    FUnicodeStr GetParentURL() const override;
    void RegisterEventHandler(FIFolderListener*) override {}
    long long GetSpaceFree() const override;
    bool IsReadOnly() const override;
    bool GetFolderAttribs(FolderAttribs* attribs) override;
    int GetDriveType() const override;  // 2 can be ejected, 3 is fixed, 4 a network's; 1 when it cannot be told
    bool Exists(const unsigned short* name, bool* isFolder) override;

private:
    std::filesystem::path PathOf(const unsigned short* name) const;

    std::filesystem::path m_Path;
};

// The folder of all volumes.
class FSCVolEnumFolderMac : public FSCEnumFolder {
public:
    explicit FSCVolEnumFolderMac(const std::filesystem::path& volumes) : m_Volumes(volumes) {}

    FIFolder* CreateFolderHandle(const unsigned short* name, bool create) override;
    void FindFolders(FArray<FUnicodeStr>& names) override;
    void Rename(const unsigned short* oldName, const unsigned short* newName) override;
    void DeleteFolder(const unsigned short* name, FolderDeleteMode mode) override;
    FUnicodeStr GetURL() const override { return "disk"; }

private:
    std::filesystem::path m_Volumes;
};

class FSCFileMac : public FCopyableFile {
public:
    // Throws FExceptionFileOpen when there is no such file and none may be made.
    FSCFileMac(const std::filesystem::path& path, OpenMode mode);
    // Takes over an open file, which has this path or will have it. Throws the same for -1.
    FSCFileMac(int file, const std::filesystem::path& path);

    void Close() override { delete this; }
    void Seek(unsigned long long position) override { m_Position = static_cast<off_t>(position); }
    unsigned long long Tell() const override { return static_cast<unsigned long long>(m_Position); }
    // Lines of bytes, or of UTF-16 when the file begins with its mark.
    bool ReadLine(FUnicodeStr& line) override { return ReadLine(line, true); }
    bool ReadLineData(FUnicodeStr& line) override { return ReadLine(line, false); }
    void Read(volatile void* buffer, unsigned long long count) override;
    unsigned long long ReadUpTo(volatile void* buffer, unsigned long long count) override;
    long long Write(const void* data, unsigned long long count) override;
    void Flush() override;  // until it is on the disk
    void SetFileSize(unsigned long long size) override;
    unsigned long long GetFileSize() override;
    FUnicodeStr GetURL() override;
    void GetFileAttribs(FileAttribs* attribs) override;
    void SetFileAttribs(FileAttribs* attribs) override;

    bool CopyFileBegin(FUnicodeStr destinationURL, long long* totalSize, long long chunkSize) override;
    long long CopyFileCopyChunk(long long count) override;  // answers the number of bytes
    void CopyFileEnd() override;                            // the copy gets this file's times and permissions

private:
    struct Descriptor {
        int number;
        ~Descriptor();
    };

    bool ReadLine(FUnicodeStr& line, bool withEnd);

    std::filesystem::path m_Path, m_Copy;
    Descriptor m_File;
    off_t m_Position = 0;
};
