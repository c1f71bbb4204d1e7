#pragma once

#include "Library/lib_FileSpace/Src/FIFile.h"
#include "Library/lib_FileSpace/Src/FIFolder.h"
#include "Library/lib_Util/Src/FArray.h"
#include "Library/lib_Util/Src/FException.h"

class FIStorageClass;

class FExceptionStorageClassDoesNotExist : public FException {
public:
    using FException::FException;
    const char* What() const override { return "There is no storage class of that name"; }
};

// Names and reaches files by URLs: a scheme, "://" and a path with "/" between its parts. The scheme, compared exactly,
// names a storage class, which does the work; the first one registered for a scheme serves it. Each library has storage
// classes of its own, registered before a second thread uses the file space. Without one for the URL, handles are null
// and answers are empty, false or 0.
class FFileSpace {
public:
    enum StandardFolderType : int {
        ApplicationFolder = 0,
        PreferencesFolder = 1,
        TemporaryFolder = 2,
        SystemFolder = 3,
        ExtensionsFolder = 7,
        DocumentsFolder = 8,
        ApplicationsFolder = 9,
    };
    enum CharacterSet : int {};  // 0, 1 or 2

    static void RegisterStorageClass(const unsigned short* scheme, FIStorageClass* storageClass);  // takes it over
    static void UnRegisterAllStorageClasses();                                                     // and deletes them
    static void FindSchemes(FArray<FUnicodeStr>& schemes);                                         // appends
    // The class that serves the URL, or null, and the URL's path.
    static FIStorageClass* GetSCFromURL(const unsigned short* url, FUnicodeStr& path);

    // Characters of the restricted set become "%" and four hexadecimal digits; set 0 is the current one at first.
    static void SetRestrictedCharacterSet(CharacterSet set);
    static void URLEncode(const unsigned short* text, FUnicodeStr& encoded);
    static void URLDecode(const unsigned short* text, FUnicodeStr& decoded);  // a "%" without a number stays
    // The scheme and the parts of the path, without empty ones.
    static bool URLSplitPath(const unsigned short* url, FArray<FUnicodeStr>& parts);
    static bool URLJoinPath(const FArray<FUnicodeStr>& parts, FUnicodeStr& url, bool trailingSlash);
    static bool URLEqu(const FUnicodeStr& a, const FUnicodeStr& b);  // without regard to ASCII case

    static FUnicodeStr GetStandardFolderURL(StandardFolderType type);
    static FIFile* CreateFileHandle(const unsigned short* url, FIFile::OpenMode mode);
    // `name` receives the file's name when the URL is that of a file. An empty URL gives the folder of all schemes.
    static FIFolder* CreateFolderHandle(const unsigned short* url, FUnicodeStr& name, bool create);
    static bool ConvertURLToNative(const unsigned short* url, FUnicodeStr& native);
    static bool ConvertNativeToURL(const unsigned short* native, FUnicodeStr& url);
    static void GetFileAttribs(const unsigned short* url, FIFile::FileAttribs* attribs);
    static void SetFileAttribs(const unsigned short* url, FIFile::FileAttribs* attribs);
    static unsigned long long GetFileSize(const unsigned short* url);
    static bool Exists(const unsigned short* url, bool* isFolder);
    static void Launch(const unsigned short* url, const unsigned short* arguments);  // throws without a storage class
    static void MoveToTrash(const unsigned short* url);                              // throws without a storage class
    static void DeleteFile(const unsigned short* url);
};

// Cuts at every separator. Empty parts stay, but for one after the last separator.
void PathSplit(const unsigned short* path, FArray<FUnicodeStr>& parts, const unsigned short* separator);
void PathJoin(const FArray<FUnicodeStr>& parts, FUnicodeStr& path, const unsigned short* separator);
// The text from the last "." of the whole path on.
bool GetFilenameExt(const FUnicodeStr& path, FUnicodeStr& extension);
void RemoveFilenameExt(FUnicodeStr& path);
