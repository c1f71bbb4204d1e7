#pragma once

#include "Library/lib_FileSpace/Src/FIFolder.h"

// The folder above all storage classes: its folders are the registered schemes.
class FSCEnumFolder : public FIFolder {
public:
    void Close() override { delete this; }
    FIFolder* CreateFolderHandle(const unsigned short* name, bool create) override;  // the name is a URL
    FIFile* CreateFileHandle(const unsigned short*, FIFile::OpenMode) override { return nullptr; }
    void FindFiles(FArray<FUnicodeStr>&) override {}
    void FindFolders(FArray<FUnicodeStr>& names) override;
    void Rename(const unsigned short* oldName, const unsigned short* newName) override;
    bool DeleteFile(const unsigned short*) override { return false; }
    void DeleteFolder(const unsigned short* name, FolderDeleteMode mode) override;
    FUnicodeStr GetURL() const override { return {}; }
    FUnicodeStr GetParentURL() const override { return {}; }
    void RegisterEventHandler(FIFolderListener* listener) override { m_pListener = listener; }
    long long GetSpaceFree() const override { return -1; }
    bool IsReadOnly() const override { return true; }
    bool GetFolderAttribs(FolderAttribs* attribs) override;
    int GetDriveType() const override { return 0; }
    bool Exists(const unsigned short*, bool*) override { return false; }

private:
    FIFolderListener* m_pListener = nullptr;
};
