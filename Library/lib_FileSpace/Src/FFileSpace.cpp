#include "Library/lib_FileSpace/Src/FFileSpace.h"

#include <cstdio>
#include <cstring>

#include "Library/lib_FileSpace/Src/FIStorageClass.h"
#include "Library/lib_FileSpace/Src/FSCEnumFolder.h"

namespace {

struct StorageClassRecord {
    FUnicodeStr scheme;
    FIStorageClass* storageClass;  // null once it is unregistered
};

constexpr char const* kRestrictedSets[] = {"*|\\/:\"<>?", "/:", "%/:\\'\"?*#"};

FArray<StorageClassRecord> g_Classes;
char const* g_RestrictedChars = kRestrictedSets[0];

FUnicodeStr JoinURL(FUnicodeStr const& scheme, FUnicodeStr const& path) {
    FUnicodeStr url = scheme;
    url += "://";
    url += path;
    return url;
}

FIStorageClass& RequireClass(unsigned short const* url, FUnicodeStr& path) {
    FIStorageClass* storageClass = FFileSpace::GetSCFromURL(url, path);
    if (!storageClass) throw FExceptionStorageClassDoesNotExist(FUnicodeStr(url).GetASCIIString());
    return *storageClass;
}

}  // namespace

void FFileSpace::RegisterStorageClass(unsigned short const* scheme, FIStorageClass* storageClass) {
    g_Classes.Add({scheme, storageClass});
}

void FFileSpace::UnRegisterAllStorageClasses() {
    for (StorageClassRecord& record : g_Classes) {
        delete record.storageClass;
        record = {};
    }
}

void FFileSpace::FindSchemes(FArray<FUnicodeStr>& schemes) {
    for (StorageClassRecord const& record : g_Classes) schemes.Add(record.scheme);
}

FIStorageClass* FFileSpace::GetSCFromURL(unsigned short const* url, FUnicodeStr& path) {
    FUnicodeStr scheme, rest;
    if (!FUnicodeStr(url).Split(FUnicodeStr("://"), scheme, rest)) scheme = url;
    for (StorageClassRecord const& record : g_Classes) {
        if (record.scheme != scheme) continue;
        path = rest;
        return record.storageClass;
    }
    return nullptr;
}

void FFileSpace::SetRestrictedCharacterSet(CharacterSet set) {
    if (set >= 0 && set <= 2) g_RestrictedChars = kRestrictedSets[set];
}

void FFileSpace::URLEncode(unsigned short const* text, FUnicodeStr& encoded) {
    FUnicodeStr result;
    for (; text && *text; ++text) {
        if (*text < 128 && strchr(g_RestrictedChars, *text)) {
            FUnicodeStr code;
            code.Format("%%%04X", *text);
            result += code;
        } else {
            result += *text;
        }
    }
    encoded = result;
}

void FFileSpace::URLDecode(unsigned short const* text, FUnicodeStr& decoded) {
    FUnicodeStr result;
    for (; text && *text; ++text) {
        unsigned int unit = 0;
        if (*text == '%' && text[1] && text[2] && text[3] && text[4] &&
            sscanf(FUnicodeStr(text + 1, text + 4).GetASCIIString(), "%x", &unit) == 1) {
            result += unit < 0x10000 ? static_cast<unsigned short>(unit) : static_cast<unsigned short>('?');
            text += 4;
        } else {
            result += *text;
        }
    }
    decoded = result;
}

bool FFileSpace::URLSplitPath(unsigned short const* url, FArray<FUnicodeStr>& parts) {
    FUnicodeStr scheme, path;
    FArray<FUnicodeStr> all;
    bool hasPath = FUnicodeStr(url).Split(FUnicodeStr("://"), scheme, path);
    PathSplit(path, all, FUnicodeStr("/"));
    all.InsertAt(0, hasPath ? scheme : FUnicodeStr(url));
    parts.RemoveAll();
    for (FUnicodeStr const& part : all) {
        if (!hasPath || !part.IsEmpty()) parts.Add(part);
    }
    return true;
}

bool FFileSpace::URLJoinPath(FArray<FUnicodeStr> const& parts, FUnicodeStr& url, bool trailingSlash) {
    url.Empty();
    if (parts.GetSize() == 0) return false;
    FArray<FUnicodeStr> path = parts;
    path.RemoveAt(0);
    PathJoin(path, url, FUnicodeStr("/"));
    url = JoinURL(parts[0], url);
    if (trailingSlash) url += "/";
    return true;
}

bool FFileSpace::URLEqu(FUnicodeStr const& a, FUnicodeStr const& b) { return a.StrICmp(b) == 0; }

FUnicodeStr FFileSpace::GetStandardFolderURL(StandardFolderType type) {
    FUnicodeStr url;
    for (StorageClassRecord const& record : g_Classes) {
        if (record.storageClass && record.storageClass->GetStandardFolderURL(type, url)) return url;
    }
    return {};
}

FIFile* FFileSpace::CreateFileHandle(unsigned short const* url, FIFile::OpenMode mode) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass ? storageClass->CreateFileHandle(path, mode) : nullptr;
}

FIFolder* FFileSpace::CreateFolderHandle(unsigned short const* url, FUnicodeStr& name, bool create) {
    if (FUnicodeStr::StrLen(url) == 0) return new FSCEnumFolder;
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass ? storageClass->CreateFolderHandle(path, name, create) : nullptr;
}

bool FFileSpace::ConvertURLToNative(unsigned short const* url, FUnicodeStr& native) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    native.Empty();
    return storageClass && storageClass->ConvertPathToNative(path, native);
}

bool FFileSpace::ConvertNativeToURL(unsigned short const* native, FUnicodeStr& url) {
    FUnicodeStr path;
    for (StorageClassRecord const& record : g_Classes) {
        if (!record.storageClass) continue;
        bool converted = record.storageClass->ConvertNativeToPath(native, path);
        url = JoinURL(record.scheme, path);
        if (converted) return true;
    }
    return false;
}

void FFileSpace::GetFileAttribs(unsigned short const* url, FIFile::FileAttribs* attribs) {
    if (FIFilePtr file{CreateFileHandle(url, FIFile::ForReading)}) file->GetFileAttribs(attribs);
}

void FFileSpace::SetFileAttribs(unsigned short const* url, FIFile::FileAttribs* attribs) {
    if (FIFilePtr file{CreateFileHandle(url, FIFile::ForReading)}) file->SetFileAttribs(attribs);
}

unsigned long long FFileSpace::GetFileSize(unsigned short const* url) {
    FIFilePtr file(CreateFileHandle(url, FIFile::ForReading));
    return file ? file->GetFileSize() : 0;
}

bool FFileSpace::Exists(unsigned short const* url, bool* isFolder) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass && storageClass->Exists(path, isFolder);
}

void FFileSpace::Launch(unsigned short const* url, unsigned short const* arguments) {
    FUnicodeStr path;
    RequireClass(url, path).Launch(path, arguments);
}

void FFileSpace::MoveToTrash(unsigned short const* url) {
    FUnicodeStr path;
    RequireClass(url, path).MoveToTrash(path);
}

void FFileSpace::DeleteFile(unsigned short const* url) {
    FArray<FUnicodeStr> parts;
    URLSplitPath(url, parts);
    int last = static_cast<int>(parts.GetSize()) - 1;
    FUnicodeStr name = parts[last], folderURL, unused;
    parts.RemoveAt(static_cast<unsigned int>(last));
    URLJoinPath(parts, folderURL, true);
    if (FIFolderPtr folder{CreateFolderHandle(folderURL, unused, false)}) folder->DeleteFile(name);
}

void PathSplit(unsigned short const* path, FArray<FUnicodeStr>& parts, unsigned short const* separator) {
    FUnicodeStr rest = path, part, next;
    parts.RemoveAll();
    while (rest.Split(separator, part, next)) {
        parts.Add(part);
        rest = next;
    }
    if (!rest.IsEmpty()) parts.Add(rest);
}

void PathJoin(FArray<FUnicodeStr> const& parts, FUnicodeStr& path, unsigned short const* separator) {
    path.Empty();
    for (unsigned int i = 0; i < parts.GetSize(); ++i) {
        if (i > 0) path += separator;
        path += parts[static_cast<int>(i)];
    }
}

bool GetFilenameExt(FUnicodeStr const& path, FUnicodeStr& extension) {
    unsigned short const* text = path;
    unsigned int dot = path.StrLen();
    while (dot > 0 && text[dot - 1] != '.') --dot;
    extension = dot > 0 ? FUnicodeStr(text + dot - 1) : FUnicodeStr();
    return dot > 0;
}

void RemoveFilenameExt(FUnicodeStr& path) {
    FUnicodeStr extension;
    if (GetFilenameExt(path, extension)) path.Chop(extension.StrLen());
}
