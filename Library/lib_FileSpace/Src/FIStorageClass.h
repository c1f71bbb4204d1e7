#pragma once

#include "Library/lib_FileSpace/Src/FFileSpace.h"

// What serves the URLs of one scheme. Paths are the part of the URL after "://". Handles are null when there is no such
// file or folder.
class FIStorageClass {
public:
    virtual FIFile* CreateFileHandle(const unsigned short* path, FIFile::OpenMode mode) = 0;
    virtual FIFolder* CreateFolderHandle(const unsigned short* path, FUnicodeStr& name, bool create) = 0;
    virtual bool GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const = 0;
    virtual bool ConvertPathToNative(const unsigned short* path, FUnicodeStr& native) const = 0;
    virtual bool ConvertNativeToPath(const unsigned short* native, FUnicodeStr& path) const = 0;
    virtual const unsigned short* GetName() const = 0;  // the scheme
    virtual const unsigned short* GetDescription() const = 0;
    virtual void Launch(const unsigned short* path, const unsigned short* arguments) const = 0;
    virtual bool Exists(const unsigned short* path, bool* isFolder) = 0;
    virtual void MoveToTrash(const unsigned short* path) const = 0;
    virtual ~FIStorageClass() = default;
};
