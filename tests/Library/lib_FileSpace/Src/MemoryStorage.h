#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>

#include "Library/lib_FileSpace/Src/FCopyableFile.h"
#include "Library/lib_FileSpace/Src/FIStorageClass.h"
#include "Library/lib_FileSpace/Src/FSCEnumFolder.h"

// A storage class that keeps its files in a map from their path to their text. It counts the handles that are open.
class MemoryStorage : public FIStorageClass {
public:
    std::map<std::string, std::string> files;
    int openHandles = 0;

    class File;
    class Folder;

    FIFile* CreateFileHandle(const unsigned short* path, FIFile::OpenMode mode) override;
    FIFolder* CreateFolderHandle(const unsigned short* path, FUnicodeStr&, bool) override;
    bool GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const override {
        url = "memory://temporary/";
        return type == FFileSpace::TemporaryFolder;
    }
    bool ConvertPathToNative(const unsigned short* path, FUnicodeStr& native) const override {
        native = path;
        return true;
    }
    bool ConvertNativeToPath(const unsigned short* native, FUnicodeStr& path) const override {
        path = native;
        return FUnicodeStr(native).GetASCIIString()[0] != '/';
    }
    const unsigned short* GetName() const override { return m_Name; }
    const unsigned short* GetDescription() const override { return m_Name; }
    void Launch(const unsigned short*, const unsigned short*) const override {}
    bool Exists(const unsigned short* path, bool* isFolder) override {
        *isFolder = false;
        return files.contains(FUnicodeStr(path).GetASCIIString());
    }
    void MoveToTrash(const unsigned short*) const override {}

private:
    FUnicodeStr m_Name = "memory";
};

class MemoryStorage::File : public FCopyableFile {
public:
    File(MemoryStorage& storage, std::string& text) : m_Storage(storage), m_Text(text) { ++m_Storage.openHandles; }
    ~File() override { --m_Storage.openHandles; }
    void Close() override { delete this; }
    void Seek(unsigned long long position) override { m_Position = position; }
    unsigned long long Tell() const override { return m_Position; }
    bool ReadLine(FUnicodeStr&) override { return false; }
    bool ReadLineData(FUnicodeStr&) override { return false; }
    void Read(volatile void* buffer, unsigned long long count) override { ReadUpTo(buffer, count); }
    unsigned long long ReadUpTo(volatile void* buffer, unsigned long long count) override {
        count = std::min<unsigned long long>(count, m_Text.size() - m_Position);
        memcpy(const_cast<void*>(buffer), m_Text.data() + m_Position, count);
        m_Position += count;
        return count;
    }
    long long Write(const void* data, unsigned long long count) override {
        m_Text.append(static_cast<const char*>(data), count);
        return 0;
    }
    void Flush() override {}
    void SetFileSize(unsigned long long size) override { m_Text.resize(size); }
    unsigned long long GetFileSize() override { return m_Text.size(); }
    FUnicodeStr GetURL() override { return {}; }
    void GetFileAttribs(FileAttribs* attribs) override { attribs->flags = FileAttribs::ReadOnly; }
    void SetFileAttribs(FileAttribs*) override {}

private:
    MemoryStorage& m_Storage;
    std::string& m_Text;
    unsigned long long m_Position = 0;
};

class MemoryStorage::Folder : public FSCEnumFolder {
public:
    Folder(MemoryStorage& storage, std::string path) : m_Storage(storage), m_Path(path) { ++m_Storage.openHandles; }
    ~Folder() override { --m_Storage.openHandles; }
    FIFile* CreateFileHandle(const unsigned short* name, FIFile::OpenMode mode) override {
        return m_Storage.CreateFileHandle(FUnicodeStr(PathOf(name).c_str()), mode);
    }
    bool DeleteFile(const unsigned short* name) override { return m_Storage.files.erase(PathOf(name)) > 0; }

private:
    std::string PathOf(const unsigned short* name) const { return m_Path + "/" + FUnicodeStr(name).GetASCIIString(); }

    MemoryStorage& m_Storage;
    std::string m_Path;
};

inline FIFile* MemoryStorage::CreateFileHandle(const unsigned short* path, FIFile::OpenMode mode) {
    std::string name = FUnicodeStr(path).GetASCIIString();
    if (name.ends_with("locked") || (mode & FIFile::OnlyNew && files.contains(name))) return nullptr;
    if (mode & FIFile::ForWriting) files[name].clear();
    auto found = files.find(name);
    return found == files.end() ? nullptr : new File(*this, found->second);
}

inline FIFolder* MemoryStorage::CreateFolderHandle(const unsigned short* path, FUnicodeStr&, bool) {
    std::string name = FUnicodeStr(path).GetASCIIString();
    while (name.ends_with('/')) name.pop_back();
    return new Folder(*this, name);
}
