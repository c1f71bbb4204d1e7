#include "Library/lib_FileSpace/Src/FFileSpace.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_FileSpace/Src/MemoryStorage.h"

namespace {

std::string Text(const FUnicodeStr& text) { return text.GetASCIIString(); }

std::string Text(const FArray<FUnicodeStr>& parts) {
    std::string text;
    for (const FUnicodeStr& part : parts) text.append("[").append(part.GetASCIIString()).append("]");
    return text;
}

TEST(FileSpaceText, UrlsAreSplitAndJoined) {
    struct {
        const char *url, *parts, *joined, *folder;
    } const cases[] = {
        {"disk://vol//a/b/", "[disk][vol][a][b]", "disk://vol/a/b", "disk://vol/a/b/"},
        {"disk", "[disk]", "disk://", "disk:///"},
        {"://x", "[x]", "x://", "x:///"},
        {"://", "", "", ""},
    };
    for (const auto& [url, expected, joined, folder] : cases) {
        FArray<FUnicodeStr> parts;
        FUnicodeStr result("old");
        FFileSpace::URLSplitPath(FUnicodeStr(url), parts);
        EXPECT_EQ(Text(parts), expected) << url;
        EXPECT_EQ(FFileSpace::URLJoinPath(parts, result, false), parts.GetSize() > 0);
        EXPECT_EQ(Text(result), joined);
        FFileSpace::URLJoinPath(parts, result, true);
        EXPECT_EQ(Text(result), folder);
    }
    EXPECT_TRUE(FFileSpace::URLEqu("disk://A", "DISK://a"));
}

TEST(FileSpaceText, PathsKeepTheirEmptyParts) {
    const std::pair<const char*, const char*> cases[] = {{"/a//b/", "[][a][][b]"}, {"a", "[a]"}, {"", ""}};
    for (const auto& [path, expected] : cases) {
        FArray<FUnicodeStr> parts;
        PathSplit(FUnicodeStr(path), parts, FUnicodeStr("/"));
        EXPECT_EQ(Text(parts), expected);
    }
}

TEST(FileSpaceText, RestrictedCharactersAreCoded) {
    struct {
        int set;
        const char *text, *encoded;
    } const cases[] = {
        {0, "a:b%", "a%003Ab%"}, {1, "a:b?", "a%003Ab?"}, {2, "a%b\xE9", "a%0025b\xE9"}, {9, "%", "%0025"}};
    for (const auto& [set, text, encoded] : cases) {
        FUnicodeStr result;
        FFileSpace::SetRestrictedCharacterSet(static_cast<FFileSpace::CharacterSet>(set));
        FFileSpace::URLEncode(FUnicodeStr(text), result);
        EXPECT_TRUE(result == encoded) << text;
        FFileSpace::URLDecode(result, result);
        EXPECT_TRUE(result == text) << text;
    }
    FFileSpace::SetRestrictedCharacterSet(FFileSpace::CharacterSet{0});
}

TEST(FileSpaceText, OddCodesAreReadSafely) {
    const std::pair<const char*, const char*> cases[] = {{"%-001", "?"},   {"%FFFF", "\xFF"},    {"%00", "%00"},
                                                         {"100%", "100%"}, {"%zzzzb", "%zzzzb"}, {"%0x41b", "Ab"}};
    for (const auto& [text, expected] : cases) {
        FUnicodeStr result;
        FFileSpace::URLDecode(FUnicodeStr(text), result);
        EXPECT_TRUE(result == expected) << text << " " << Text(result);
    }
}

TEST(FileSpaceText, TheLastDotStartsTheExtension) {
    FUnicodeStr path("a.b/c"), extension("old");
    EXPECT_TRUE(GetFilenameExt(path, extension));
    EXPECT_EQ(Text(extension), ".b/c");
    RemoveFilenameExt(path);
    RemoveFilenameExt(path);
    EXPECT_EQ(Text(path), "a");
    EXPECT_FALSE(GetFilenameExt(path, extension));
    EXPECT_EQ(Text(extension), "");
}

TEST(FileSpaceWithoutClasses, AnswersNothing) {
    FUnicodeStr url("disk://vol/a"), text("old");
    EXPECT_EQ(FFileSpace::CreateFileHandle(url, FIFile::ForReading), nullptr);
    EXPECT_EQ(FFileSpace::CreateFolderHandle(url, text, true), nullptr);
    EXPECT_EQ(FFileSpace::GetFileSize(url), 0u);
    EXPECT_FALSE(FFileSpace::ConvertNativeToURL(url, text));
    EXPECT_EQ(Text(text), "old");
    EXPECT_TRUE(FFileSpace::GetStandardFolderURL(FFileSpace::TemporaryFolder).IsEmpty());
    FFileSpace::DeleteFile(url);
    EXPECT_THROW(FFileSpace::DeleteFile(FUnicodeStr("://")), FArrayException);
    try {
        FFileSpace::Launch(url, text);
        FAIL();
    } catch (const FExceptionStorageClassDoesNotExist& exception) {
        EXPECT_STREQ(exception.Why(), "disk://vol/a");
    }
}

class FileSpace : public testing::Test {
protected:
    FileSpace() { FFileSpace::RegisterStorageClass(FUnicodeStr("memory"), storage); }
    ~FileSpace() override {
        EXPECT_EQ(storage->openHandles, 0);
        FFileSpace::UnRegisterAllStorageClasses();
    }

    MemoryStorage* storage = new MemoryStorage;  // the file space deletes it
    FUnicodeStr text;
};

TEST_F(FileSpace, TheFirstClassOfASchemeServesIt) {
    FFileSpace::RegisterStorageClass(FUnicodeStr("memory"), new MemoryStorage);
    storage->files["vol/a"] = "12345";
    EXPECT_EQ(FFileSpace::GetFileSize(FUnicodeStr("memory://vol/a")), 5u);
    EXPECT_EQ(FFileSpace::GetFileSize(FUnicodeStr("Memory://vol/a")), 0u);
    bool isFolder = true;
    EXPECT_TRUE(FFileSpace::Exists(FUnicodeStr("memory://vol/a"), &isFolder));
    FIFile::FileAttribs attribs = {};
    FFileSpace::GetFileAttribs(FUnicodeStr("memory://vol/a"), &attribs);
    EXPECT_EQ(attribs.flags, FIFile::FileAttribs::ReadOnly);
    FFileSpace::DeleteFile(FUnicodeStr("memory://vol/a"));
    EXPECT_TRUE(storage->files.empty());
}

TEST_F(FileSpace, ConvertsNativePathsBothWays) {
    EXPECT_TRUE(FFileSpace::ConvertNativeToURL(FUnicodeStr("a/b"), text));
    EXPECT_EQ(Text(text), "memory://a/b");
    EXPECT_TRUE(FFileSpace::ConvertURLToNative(text, text));
    EXPECT_EQ(Text(text), "a/b");
    EXPECT_FALSE(FFileSpace::ConvertNativeToURL(FUnicodeStr("/a"), text));
    EXPECT_EQ(Text(FFileSpace::GetStandardFolderURL(FFileSpace::TemporaryFolder)), "memory://temporary/");
}

TEST_F(FileSpace, AnEmptyUrlIsTheFolderOfSchemes) {
    FIFolderPtr folder(FFileSpace::CreateFolderHandle(nullptr, text, false));
    FArray<FUnicodeStr> names;
    folder->FindFolders(names);
    EXPECT_EQ(Text(names[static_cast<int>(names.GetSize()) - 1]), "memory");
    FIFolder::FolderAttribs attribs = {0xFE};
    EXPECT_TRUE(folder->GetFolderAttribs(&attribs));
    EXPECT_EQ(attribs.flags, 0xFD);
    EXPECT_THROW(folder->Rename(nullptr, nullptr), FException);
}

TEST_F(FileSpace, CopiesAFileInChunks) {
    storage->files["a"] = "0123456789";
    FIFilePtr file(FFileSpace::CreateFileHandle(FUnicodeStr("memory://a"), FIFile::ForReading));
    long long size = -1;
    EXPECT_FALSE(file->CopyFileBegin("memory://b/locked", &size, 4));
    EXPECT_EQ(size, 0);
    EXPECT_EQ(storage->openHandles, 1);
    EXPECT_FALSE(file->CopyFileBegin("", nullptr, 4));
    EXPECT_THROW(file->CopyFileCopyChunk(4), FException);

    EXPECT_TRUE(file->CopyFileBegin("memory://b/c", &size, 4));
    EXPECT_EQ(size, 10);
    EXPECT_THROW(file->CopyFileBegin("memory://b/d", nullptr, 4), FException);
    file->CopyFileCopyChunk(1000);  // no more than a chunk
    EXPECT_EQ(storage->files["b/c"], "0123");
    for (int i = 0; i < 3; ++i) file->CopyFileCopyChunk(4);
    file->CopyFileEnd();
    EXPECT_EQ(storage->files["b/c"], "0123456789");
    EXPECT_THROW(file->CopyFileEnd(), FException);

    EXPECT_TRUE(file->CopyFileBegin("memory://b/e", nullptr, 0));  // ended by closing the file
}

}  // namespace
