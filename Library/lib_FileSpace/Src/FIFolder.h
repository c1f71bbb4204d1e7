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
    virtual FIFolder* CreateFolderHandle(unsigned short const* name, bool create) = 0;
    virtual FIFile* CreateFileHandle(unsigned short const* name, FIFile::OpenMode mode) = 0;
    virtual void FindFiles(FArray<FUnicodeStr>& names) = 0;  // appends
    virtual void FindFolders(FArray<FUnicodeStr>& names) = 0;
    virtual void Rename(unsigned short const* oldName, unsigned short const* newName) = 0;
    virtual bool DeleteFile(unsigned short const* name) = 0;
    virtual void DeleteFolder(unsigned short const* name, FolderDeleteMode mode) = 0;
    virtual FUnicodeStr GetURL() const = 0;
    virtual FUnicodeStr GetParentURL() const = 0;
    virtual void RegisterEventHandler(FIFolderListener* listener) = 0;
    virtual long long GetSpaceFree() const = 0;  // -1 when it cannot be told
    virtual bool IsReadOnly() const = 0;
    virtual bool GetFolderAttribs(FolderAttribs* attribs) = 0;
    virtual int GetDriveType() const = 0;
    virtual bool Exists(unsigned short const* name, bool* isFolder) = 0;
};

using FIFolderPtr = std::unique_ptr<FIFolder, CloseHandle>;
