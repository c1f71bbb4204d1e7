#pragma once

#include "Library/lib_FileSpace/Src/FIFile.h"
#include "Library/lib_Util/Src/FArray.h"

class FIFolderListener;  // kept by folders, told nothing

// An open folder of a storage class. Names are relative to it.
class FIFolder {
public:
    enum FolderDeleteMode : int {};
    struct FolderAttribs {
        static constexpr unsigned char ReadOnly = 1, Bundle = 2;
        unsigned char flags;
    };

    virtual ~FIFolder() = default;
    virtual void Close() = 0;  // and deletes the handle
    virtual FIFolder* CreateFolderHandle(const unsigned short* name, bool create) = 0;
    virtual FIFile* CreateFileHandle(const unsigned short* name, FIFile::OpenMode mode) = 0;
    virtual void FindFiles(FArray<FUnicodeStr>& names) = 0;  // appends
    virtual void FindFolders(FArray<FUnicodeStr>& names) = 0;
    virtual void Rename(const unsigned short* oldName, const unsigned short* newName) = 0;
    virtual bool DeleteFile(const unsigned short* name) = 0;
    virtual void DeleteFolder(const unsigned short* name, FolderDeleteMode mode) = 0;
    virtual FUnicodeStr GetURL() const = 0;
    virtual FUnicodeStr GetParentURL() const = 0;
    virtual void RegisterEventHandler(FIFolderListener* listener) = 0;
    virtual long long GetSpaceFree() const = 0;  // -1 when it cannot be told
    virtual bool IsReadOnly() const = 0;
    virtual bool GetFolderAttribs(FolderAttribs* attribs) = 0;
    virtual int GetDriveType() const = 0;
    virtual bool Exists(const unsigned short* name, bool* isFolder) = 0;
};

using FIFolderPtr = std::unique_ptr<FIFolder, CloseHandle>;
