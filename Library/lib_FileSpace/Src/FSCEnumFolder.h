#pragma once

#include "Library/lib_FileSpace/Src/FIFolder.h"

// The folder above all storage classes: its folders are the registered schemes.
class FSCEnumFolder : public FIFolder {
public:
    void Close() override { delete this; }
    FIFolder* CreateFolderHandle(unsigned short const* name, bool create) override;  // the name is a URL
    FIFile* CreateFileHandle(unsigned short const*, FIFile::OpenMode) override { return nullptr; }
    void FindFiles(FArray<FUnicodeStr>&) override {}
    void FindFolders(FArray<FUnicodeStr>& names) override;
    void Rename(unsigned short const* oldName, unsigned short const* newName) override;
    bool DeleteFile(unsigned short const*) override { return false; }
    void DeleteFolder(unsigned short const* name, FolderDeleteMode mode) override;
    FUnicodeStr GetURL() const override { return {}; }
    FUnicodeStr GetParentURL() const override { return {}; }
    void RegisterEventHandler(FIFolderListener* listener) override { m_pListener = listener; }
    long long GetSpaceFree() const override { return -1; }
    bool IsReadOnly() const override { return true; }
    bool GetFolderAttribs(FolderAttribs* attribs) override;
    int GetDriveType() const override { return 0; }
    bool Exists(unsigned short const*, bool*) override { return false; }

private:
    FIFolderListener* m_pListener = nullptr;
};
