/*
 * Sends file operations to storage classes and does the text work on URLs and paths. To act on a
 * URL, GetSCFromURL cuts it at "://", looks up the scheme in g_Classes and hands back the path,
 * which the caller passes on to the class found. Questions without a URL, such as where a standard
 * folder is, go through the classes in the order of their registration until one answers. The
 * table and the current restricted set are shared by all callers and have no lock.
 */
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

// The index is the value of CharacterSet. Only set 2 holds "%" itself, so only there does a
// literal "%0041" come back from encoding and decoding as it was; with the others it decodes to
// "A".
constexpr const char* kRestrictedSets[] = {"*|\\/:\"<>?", "/:", "%/:\\'\"?*#"};

FArray<StorageClassRecord> g_Classes;
const char* g_RestrictedChars = kRestrictedSets[0];

FUnicodeStr JoinURL(const FUnicodeStr& scheme, const FUnicodeStr& path) {
    FUnicodeStr url = scheme;
    url += "://";
    url += path;
    return url;
}

// For operations that return nothing and so could not report a missing class otherwise.
FIStorageClass& RequireClass(const unsigned short* url, FUnicodeStr& path) {
    FIStorageClass* storageClass = FFileSpace::GetSCFromURL(url, path);
    if (!storageClass) throw FExceptionStorageClassDoesNotExist(FUnicodeStr(url).GetASCIIString());
    return *storageClass;
}

}  // namespace

void FFileSpace::RegisterStorageClass(const unsigned short* scheme, FIStorageClass* storageClass) {
    // A second class for the same scheme is not found by URL, but is still asked for standard
    // folders and native paths. Register an object once only: unregistering deletes it once per
    // record.
    g_Classes.Add({scheme, storageClass});
}

void FFileSpace::UnRegisterAllStorageClasses() {
    for (StorageClassRecord& record : g_Classes) {
        delete record.storageClass;
        // The record stays, but its scheme is now empty, so a class registered later under the old
        // scheme is found.
        record = {};
    }
}

void FFileSpace::FindSchemes(FArray<FUnicodeStr>& schemes) {
    for (const StorageClassRecord& record : g_Classes) schemes.Add(record.scheme);
}

FIStorageClass* FFileSpace::GetSCFromURL(const unsigned short* url, FUnicodeStr& path) {
    FUnicodeStr scheme, rest;
    if (!FUnicodeStr(url).Split(FUnicodeStr("://"), scheme, rest)) scheme = url;
    for (const StorageClassRecord& record : g_Classes) {
        if (record.scheme != scheme) continue;
        path = rest;
        return record.storageClass;
    }
    return nullptr;
}

void FFileSpace::SetRestrictedCharacterSet(CharacterSet set) {
    // A value out of range leaves the current set as it is.
    if (set >= 0 && set <= 2) g_RestrictedChars = kRestrictedSets[set];
}

void FFileSpace::URLEncode(const unsigned short* text, FUnicodeStr& encoded) {
    FUnicodeStr result;
    for (; text && *text; ++text) {
        // strchr cuts its argument to a char: without the first test, U+012F would be taken for
        // "/" (0x2F).
        if (*text < 128 && strchr(g_RestrictedChars, *text)) {
            FUnicodeStr code;
            // Always four digits, as URLDecode expects: ":" becomes "%003A".
            code.Format("%%%04X", *text);
            result += code;
        } else {
            result += *text;
        }
    }
    encoded = result;
}

void FFileSpace::URLDecode(const unsigned short* text, FUnicodeStr& decoded) {
    FUnicodeStr result;
    for (; text && *text; ++text) {
        unsigned int unit = 0;
        // Tested from left to right, so a "%" close to the end never leads past the terminator.
        if (*text == '%' && text[1] && text[2] && text[3] && text[4] &&
            sscanf(FUnicodeStr(text + 1, text + 4).GetASCIIString(), "%x", &unit) == 1) {
            // sscanf also accepts a minus sign: "%-111" gives a number far above 0xFFFF and
            // becomes "?".
            result += unit < 0x10000 ? static_cast<unsigned short>(unit) : static_cast<unsigned short>('?');
            // The loop's own step passes the fifth character.
            text += 4;
        } else {
            result += *text;
        }
    }
    decoded = result;
}

bool FFileSpace::URLSplitPath(const unsigned short* url, FArray<FUnicodeStr>& parts) {
    FUnicodeStr scheme, path;
    FArray<FUnicodeStr> all;
    bool hasPath = FUnicodeStr(url).Split(FUnicodeStr("://"), scheme, path);
    PathSplit(path, all, FUnicodeStr("/"));
    all.InsertAt(0, hasPath ? scheme : FUnicodeStr(url));
    parts.RemoveAll();
    for (const FUnicodeStr& part : all) {
        if (!hasPath || !part.IsEmpty()) parts.Add(part);
    }
    return true;
}

bool FFileSpace::URLJoinPath(const FArray<FUnicodeStr>& parts, FUnicodeStr& url, bool trailingSlash) {
    url.Empty();
    if (parts.GetSize() == 0) return false;
    FArray<FUnicodeStr> path = parts;
    path.RemoveAt(0);
    PathJoin(path, url, FUnicodeStr("/"));
    url = JoinURL(parts[0], url);
    if (trailingSlash) url += "/";
    return true;
}

bool FFileSpace::URLEqu(const FUnicodeStr& a, const FUnicodeStr& b) { return a.StrICmp(b) == 0; }

FUnicodeStr FFileSpace::GetStandardFolderURL(StandardFolderType type) {
    FUnicodeStr url;
    for (const StorageClassRecord& record : g_Classes) {
        if (record.storageClass && record.storageClass->GetStandardFolderURL(type, url)) return url;
    }
    return {};
}

// The caller owns the handle; the functions below put it into a FIFilePtr at once.
FIFile* FFileSpace::CreateFileHandle(const unsigned short* url, FIFile::OpenMode mode) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass ? storageClass->CreateFileHandle(path, mode) : nullptr;
}

FIFolder* FFileSpace::CreateFolderHandle(const unsigned short* url, FUnicodeStr& name, bool create) {
    if (FUnicodeStr::StrLen(url) == 0) return new FSCEnumFolder;
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass ? storageClass->CreateFolderHandle(path, name, create) : nullptr;
}

bool FFileSpace::ConvertURLToNative(const unsigned short* url, FUnicodeStr& native) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    // Emptied before the class is asked, so a URL without a class leaves no old path behind.
    native.Empty();
    return storageClass && storageClass->ConvertPathToNative(path, native);
}

bool FFileSpace::ConvertNativeToURL(const unsigned short* native, FUnicodeStr& url) {
    FUnicodeStr path;
    for (const StorageClassRecord& record : g_Classes) {
        if (!record.storageClass) continue;
        bool converted = record.storageClass->ConvertNativeToPath(native, path);
        // Written before the answer is looked at: `url` counts only when this returns true.
        url = JoinURL(record.scheme, path);
        if (converted) return true;
    }
    return false;
}

void FFileSpace::GetFileAttribs(const unsigned short* url, FIFile::FileAttribs* attribs) {
    // Without a handle `attribs` stays untouched, so a caller who needs defined values sets them
    // first.
    if (FIFilePtr file{CreateFileHandle(url, FIFile::ForReading)}) file->GetFileAttribs(attribs);
}

void FFileSpace::SetFileAttribs(const unsigned short* url, FIFile::FileAttribs* attribs) {
    if (FIFilePtr file{CreateFileHandle(url, FIFile::ForReading)}) file->SetFileAttribs(attribs);
}

unsigned long long FFileSpace::GetFileSize(const unsigned short* url) {
    FIFilePtr file(CreateFileHandle(url, FIFile::ForReading));
    // 0 stands for an empty file as well as for one that cannot be opened.
    return file ? file->GetFileSize() : 0;
}

bool FFileSpace::Exists(const unsigned short* url, bool* isFolder) {
    FUnicodeStr path;
    FIStorageClass* storageClass = GetSCFromURL(url, path);
    return storageClass && storageClass->Exists(path, isFolder);
}

void FFileSpace::Launch(const unsigned short* url, const unsigned short* arguments) {
    FUnicodeStr path;
    RequireClass(url, path).Launch(path, arguments);
}

void FFileSpace::MoveToTrash(const unsigned short* url) {
    FUnicodeStr path;
    RequireClass(url, path).MoveToTrash(path);
}

void FFileSpace::DeleteFile(const unsigned short* url) {
    FArray<FUnicodeStr> parts;
    URLSplitPath(url, parts);
    int last = static_cast<int>(parts.GetSize()) - 1;
    FUnicodeStr name = parts[last], folderURL, unused;
    parts.RemoveAt(static_cast<unsigned int>(last));
    URLJoinPath(parts, folderURL, true);
    if (FIFolderPtr folder{CreateFolderHandle(folderURL, unused, false)}) folder->DeleteFile(name);
}

void PathSplit(const unsigned short* path, FArray<FUnicodeStr>& parts, const unsigned short* separator) {
    FUnicodeStr rest = path, part, next;
    parts.RemoveAll();
    // "a//b/" gives "a", "" and "b"; the empty rest after the last separator is dropped.
    while (rest.Split(separator, part, next)) {
        parts.Add(part);
        rest = next;
    }
    if (!rest.IsEmpty()) parts.Add(rest);
}

void PathJoin(const FArray<FUnicodeStr>& parts, FUnicodeStr& path, const unsigned short* separator) {
    path.Empty();
    for (unsigned int i = 0; i < parts.GetSize(); ++i) {
        // Only between parts, so what PathSplit made of "a//b/" comes back as "a//b".
        if (i > 0) path += separator;
        path += parts[static_cast<int>(i)];
    }
}

bool GetFilenameExt(const FUnicodeStr& path, FUnicodeStr& extension) {
    const unsigned short* text = path;
    // Ends one past the last ".", or at 0 when there is none. In "a.tar.gz" it stops at 6, and the
    // extension starts at index 5: ".gz".
    unsigned int dot = path.StrLen();
    while (dot > 0 && text[dot - 1] != '.') --dot;
    extension = dot > 0 ? FUnicodeStr(text + dot - 1) : FUnicodeStr();
    return dot > 0;
}

void RemoveFilenameExt(FUnicodeStr& path) {
    FUnicodeStr extension;
    // The extension includes its dot, so "a.tar.gz" becomes "a.tar". A dot in a folder's name
    // counts, too: "dir.d/file" becomes "dir".
    if (GetFilenameExt(path, extension)) path.Chop(extension.StrLen());
}
