#pragma once

#include "Library/lib_FileSpace/Src/FFileSpace.h"

// What serves the URLs of one scheme. Paths are the part of the URL after "://". Handles are null when there is no such
// file or folder.
class FIStorageClass {
public:
    virtual FIFile* CreateFileHandle(unsigned short const* path, FIFile::OpenMode mode) = 0;
    virtual FIFolder* CreateFolderHandle(unsigned short const* path, FUnicodeStr& name, bool create) = 0;
    virtual bool GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const = 0;
    virtual bool ConvertPathToNative(unsigned short const* path, FUnicodeStr& native) const = 0;
    virtual bool ConvertNativeToPath(unsigned short const* native, FUnicodeStr& path) const = 0;
    virtual unsigned short const* GetName() const = 0;  // the scheme
    virtual unsigned short const* GetDescription() const = 0;
    virtual void Launch(unsigned short const* path, unsigned short const* arguments) const = 0;
    virtual bool Exists(unsigned short const* path, bool* isFolder) = 0;
    virtual void MoveToTrash(unsigned short const* path) const = 0;
    virtual ~FIStorageClass() = default;
};
