#pragma once

#include "Library/lib_FileSpace/Src/FIFile.h"
#include "Library/lib_FileSpace/Src/FIFolder.h"
#include "Library/lib_Util/Src/FArray.h"
#include "Library/lib_Util/Src/FException.h"

class FIStorageClass;

class FExceptionStorageClassDoesNotExist : public FException {
public:
    using FException::FException;
    char const* What() const override { return "There is no storage class of that name"; }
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

    static void RegisterStorageClass(unsigned short const* scheme, FIStorageClass* storageClass);  // takes it over
    static void UnRegisterAllStorageClasses();                                                     // and deletes them
    static void FindSchemes(FArray<FUnicodeStr>& schemes);                                         // appends
    // The class that serves the URL, or null, and the URL's path.
    static FIStorageClass* GetSCFromURL(unsigned short const* url, FUnicodeStr& path);

    // Characters of the restricted set become "%" and four hexadecimal digits; set 0 is the current one at first.
    static void SetRestrictedCharacterSet(CharacterSet set);
    static void URLEncode(unsigned short const* text, FUnicodeStr& encoded);
    static void URLDecode(unsigned short const* text, FUnicodeStr& decoded);  // a "%" without a number stays
    // The scheme and the parts of the path, without empty ones.
    static bool URLSplitPath(unsigned short const* url, FArray<FUnicodeStr>& parts);
    static bool URLJoinPath(FArray<FUnicodeStr> const& parts, FUnicodeStr& url, bool trailingSlash);
    static bool URLEqu(FUnicodeStr const& a, FUnicodeStr const& b);  // without regard to ASCII case

    static FUnicodeStr GetStandardFolderURL(StandardFolderType type);
    static FIFile* CreateFileHandle(unsigned short const* url, FIFile::OpenMode mode);
    // `name` receives the file's name when the URL is that of a file. An empty URL gives the folder of all schemes.
    static FIFolder* CreateFolderHandle(unsigned short const* url, FUnicodeStr& name, bool create);
    static bool ConvertURLToNative(unsigned short const* url, FUnicodeStr& native);
    static bool ConvertNativeToURL(unsigned short const* native, FUnicodeStr& url);
    static void GetFileAttribs(unsigned short const* url, FIFile::FileAttribs* attribs);
    static void SetFileAttribs(unsigned short const* url, FIFile::FileAttribs* attribs);
    static unsigned long long GetFileSize(unsigned short const* url);
    static bool Exists(unsigned short const* url, bool* isFolder);
    static void Launch(unsigned short const* url, unsigned short const* arguments);  // throws without a storage class
    static void MoveToTrash(unsigned short const* url);                              // throws without a storage class
    static void DeleteFile(unsigned short const* url);
};

// Cuts at every separator. Empty parts stay, but for one after the last separator.
void PathSplit(unsigned short const* path, FArray<FUnicodeStr>& parts, unsigned short const* separator);
void PathJoin(FArray<FUnicodeStr> const& parts, FUnicodeStr& path, unsigned short const* separator);
// The text from the last "." of the whole path on.
bool GetFilenameExt(FUnicodeStr const& path, FUnicodeStr& extension);
void RemoveFilenameExt(FUnicodeStr& path);
