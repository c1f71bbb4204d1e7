#include "huffcodec/SCDiskMac.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <fstream>

#include "tests/kit/TempFolder.h"

namespace {

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

constexpr auto kReadWrite = static_cast<FIFile::OpenMode>(FIFile::ForReading | FIFile::ForWriting);
constexpr auto kAppend = static_cast<FIFile::OpenMode>(FIFile::ForWriting | FIFile::Appending);
constexpr auto kNew = static_cast<FIFile::OpenMode>(FIFile::ForWriting | FIFile::OnlyNew);

std::string Text(const FUnicodeStr& text) { return text.GetASCIIString(); }
std::string Content(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The start-up volume, and a volume "card" with a picture and a folder.
class DiskStorage : public testing::Test {
protected:
    DiskStorage() {
        fs::create_directories(temp.Path("volumes/card/DCIM"));
        Make("volumes/card/a.jpg", "picture");
        Make("outside", "secret");
        FFileSpace::RegisterStorageClass(FUnicodeStr("disk"), new FSCDiskMac(temp.Path("volumes")));
    }
    // Runs before temp is destroyed, so no class stays registered for a folder that is gone, and
    // the next test can register its own.
    ~DiskStorage() override { FFileSpace::UnRegisterAllStorageClasses(); }

    void Make(const std::string& name, const std::string& text) { std::ofstream(temp.Path(name)) << text; }
    static FIFilePtr Open(const char* url, FIFile::OpenMode mode = FIFile::ForReading) {
        return FIFilePtr(FFileSpace::CreateFileHandle(FUnicodeStr(url), mode));
    }
    static FIFolderPtr Folder(const char* url, bool create = false) {
        FUnicodeStr name;
        FIFolderPtr folder(FFileSpace::CreateFolderHandle(FUnicodeStr(url), name, create));
        return name.IsEmpty() ? std::move(folder) : nullptr;
    }
    std::vector<std::string> Names(void (FIFolder::*find)(FArray<FUnicodeStr>&), const char* url) {
        FArray<FUnicodeStr> found;
        (Folder(url).get()->*find)(found);
        std::vector<std::string> names;
        for (const FUnicodeStr& name : found) names.push_back(Text(name));
        return names;
    }

    TempFolder temp;
};

TEST_F(DiskStorage, ConvertsPathsBothWays) {
    // Special characters become % and four hex digits: the quote, 0x22, is %0022 and the percent
    // sign itself %0025. Files and folders need not exist, but volumes must: there is no volume
    // "other", so its path is given as one of System.
    const std::string root = "disk://System" + temp.Path();
    const struct {
        std::string native, url;
    } cases[] = {{temp.Path("outside"), root + "/outside"},
                 {temp.Path("volumes/card/a.jpg"), "disk://card/a.jpg"},
                 {temp.Path("volumes/card/new/100% \"ok\""), "disk://card/new/100%0025 %0022ok%0022"},
                 {temp.Path("volumes/other"), root + "/volumes/other"},
                 {"/", "disk://System"}};
    for (const auto& c : cases) {
        FUnicodeStr url, native;
        EXPECT_TRUE(FFileSpace::ConvertNativeToURL(FUnicodeStr(c.native.c_str()), url));
        EXPECT_EQ(Text(url), c.url);
        EXPECT_TRUE(FFileSpace::ConvertURLToNative(url, native));
        EXPECT_EQ(Text(native), c.native);
    }
    FUnicodeStr url, here;
    const fs::path before = fs::current_path();
    fs::current_path(temp.Path());
    // Relative paths count from the current folder, and .. is resolved even behind a folder that
    // does not exist. The current folder belongs to the whole process, so it is put back before
    // the check.
    FFileSpace::ConvertNativeToURL(FUnicodeStr("none/../b"), url);
    fs::current_path(before);
    EXPECT_EQ(Text(url), root + "/b");
    EXPECT_TRUE(FFileSpace::ConvertURLToNative(FUnicodeStr("disk://card"), here));
    EXPECT_EQ(Text(here), temp.Path("volumes/card/"));
}

TEST_F(DiskStorage, NothingLeadsOutOfAVolume) {
    fs::create_symlink(temp.Path("outside"), temp.Path("volumes/card/link"));
    fs::create_directory_symlink(temp.Path(), temp.Path("volumes/card/up"));
    // Opened for writing through this link, the file "made" would come into being outside the
    // volume.
    fs::create_symlink(temp.Path("made"), temp.Path("volumes/card/dangling"));
    for (const char* url :
         {"disk://card/../../outside", "disk://card/%002E%002E/%002E%002E/outside", "disk://card/..%002F..%002Foutside",
          "disk://card/link", "disk://card/up/outside", "disk://card/dangling", "disk://none/a", "disk://..", "disk://",
          "disk://card/a.jpg/a.jpg", "disk://card/DCIM"}) {
        // The URLs try plain and escaped dots, escaped slashes, links, missing volumes, a file
        // used as a folder and a folder used as a file. The writing modes matter most: a
        // successful one could empty "outside" or create a file, which the checks at the end look
        // for.
        for (auto mode : {FIFile::ForReading, FIFile::ForWriting, kAppend, kNew}) EXPECT_FALSE(Open(url, mode)) << url;
    }
    FUnicodeStr native;
    EXPECT_FALSE(FFileSpace::ConvertURLToNative(FUnicodeStr("disk://card/up/outside"), native));
    EXPECT_FALSE(Folder("disk://card/up/new", true));
    EXPECT_FALSE(Folder("disk://none/new", true));
    EXPECT_FALSE(FIFolderPtr(Folder("disk://card")->CreateFolderHandle(FUnicodeStr(".."), false)));
    EXPECT_EQ(Content(temp.Path("outside")), "secret");
    EXPECT_FALSE(fs::exists(temp.Path("made")));
    EXPECT_FALSE(fs::exists(temp.Path("new")));
}

TEST_F(DiskStorage, OpensFilesAsAskedFor) {
    char text[10] = {};
    FIFilePtr file = Open("disk://card/a.jpg");
    file->Seek(3);
    // Four bytes are left behind position 3. Read hands them over and still throws, as 10 were
    // asked for; text was zeroed, so they end as a string.
    EXPECT_THROW(file->Read(text, 10), FExceptionEOF);
    EXPECT_STREQ(text, "ture");
    EXPECT_EQ(Text(file->GetURL()), "disk://card/a.jpg");

    file = Open("disk://card/a.jpg", kAppend);
    EXPECT_EQ(file->Tell(), 7u);
    EXPECT_EQ(file->Write("+", 1), 0);
    // The handle is still open here, so what Write accepted must already be visible to other
    // readers of the file.
    EXPECT_EQ(Content(temp.Path("volumes/card/a.jpg")), "picture+");

    EXPECT_FALSE(Open("disk://card/a.jpg", kNew));
    EXPECT_FALSE(Open("disk://card/b.jpg"));
    EXPECT_TRUE(Open("disk://card/b.jpg", kNew));

    file = Open("disk://card/a.jpg", kReadWrite);
    // Opening for reading and writing without Appending empties the file. ReadUpTo below returns
    // the 2 bytes that remain, where Read would throw.
    EXPECT_EQ(file->GetFileSize(), 0u);
    file->Write("new", 3);
    file->SetFileSize(2);
    file->Seek(0);
    EXPECT_EQ(file->ReadUpTo(text, 10), 2u);
}

TEST_F(DiskStorage, ReadsLinesInThreeEncodings) {
    using namespace std::string_literals;
    // ReadLine keeps the line end, ReadLineData drops it; CR LF counts as one end, and CR or LF
    // alone as one too. FF FE and FE FF at the start announce little-endian and big-endian UTF-16.
    // The s literals keep the zero bytes, at which a plain C string would stop.
    const struct {
        std::string file;
        std::vector<std::string> lines, data;
    } cases[] = {{"A\r\nB\n\nC\rD", {"A\r\n", "B\n", "\n", "C\r", "D"}, {"A", "B", "", "C", "D"}},
                 {"\xFF\xFE"s + "A\0\r\0\n\0B\0"s, {"A\r\n", "B"}, {"A", "B"}},
                 {"\xFE\xFF"s + "\0A\0\r\0B"s, {"A\r", "B"}, {"A", "B"}},
                 {"", {}, {}}};
    for (const auto& c : cases) {
        Make("volumes/card/text", c.file);
        std::vector<std::string> lines, data;
        FUnicodeStr line;
        for (FIFilePtr file = Open("disk://card/text"); file->ReadLine(line);) lines.push_back(Text(line));
        for (FIFilePtr file = Open("disk://card/text"); file->ReadLineData(line);) data.push_back(Text(line));
        EXPECT_EQ(lines, c.lines);
        EXPECT_EQ(data, c.data);
    }
}

TEST_F(DiskStorage, ListsAndChangesFolders) {
    EXPECT_THAT(Names(&FIFolder::FindFolders, "disk"), UnorderedElementsAre("System", "card"));
    const FIFolderPtr card = Folder("disk://card");
    // A folder handle makes no subfolder this way, even with the create flag set: the listing
    // below has no "new".
    EXPECT_FALSE(FIFolderPtr(card->CreateFolderHandle(FUnicodeStr("new"), true)));
    EXPECT_TRUE(Folder("disk://card/one/two", true));
    EXPECT_THAT(Names(&FIFolder::FindFolders, "disk://card"), UnorderedElementsAre("DCIM", "one"));
    EXPECT_EQ(Text(card->GetURL()), "disk://card/");
    EXPECT_GT(card->GetSpaceFree(), 0);
    EXPECT_GE(card->GetDriveType(), 2);
    FUnicodeStr fileName;
    EXPECT_EQ(
        Text(FIFolderPtr(FFileSpace::CreateFolderHandle(FUnicodeStr("disk://card/a.jpg"), fileName, false))->GetURL()),
        "disk://card/");
    EXPECT_EQ(Text(fileName), "a.jpg");

    // The percent sign in a name on disk is escaped too. Left as it is, %0041 would read back as
    // A, and the name would lead to another file.
    Make("volumes/card/b%0041?", "other");
    const FUnicodeStr a("a.jpg"), b("b%00250041%003F"), c("c.jpg");
    EXPECT_THAT(Names(&FIFolder::FindFiles, "disk://card"), UnorderedElementsAre("a.jpg", Text(b)));
    EXPECT_THROW(card->Rename(a, b), FExceptionFileIO);  // it would be lost
    EXPECT_THROW(card->Rename(c, a), FExceptionFileNotFound);
    card->Rename(b, c);
    EXPECT_EQ(Content(temp.Path("volumes/card/c.jpg")), "other");
    EXPECT_TRUE(card->DeleteFile(c));
    EXPECT_THROW(card->DeleteFile(c), FExceptionFileNotFound);
    EXPECT_FALSE(card->Exists(c, nullptr));
    EXPECT_THROW(card->DeleteFolder(FUnicodeStr("one"), {}), FExceptionFileIO);  // it is not empty
    card->DeleteFolder(FUnicodeStr("DCIM"), {});
    EXPECT_THAT(Names(&FIFolder::FindFolders, "disk://card"), UnorderedElementsAre("one"));
}

TEST_F(DiskStorage, ProtectedFilesStay) {
    const FUnicodeStr url("disk://card/a.jpg"), a("a.jpg");
    // The other fields are 0, and the check of modified below shows that a zero time is not
    // written to the file.
    FIFile::FileAttribs attribs = {FIFile::FileAttribs::ReadOnly, 0, 0, 0};
    FFileSpace::SetFileAttribs(url, &attribs);
    attribs = {};
    FFileSpace::GetFileAttribs(url, &attribs);
    EXPECT_EQ(attribs.flags, FIFile::FileAttribs::ReadOnly);
    EXPECT_LE(std::abs(static_cast<long>(attribs.modified) - time(nullptr)), 60);
    EXPECT_THROW(Folder("disk://card")->DeleteFile(a), FExceptionReadOnly);
    EXPECT_THROW(Folder("disk://card")->Rename(a, FUnicodeStr("b")), FExceptionReadOnly);
    attribs = {};
    FFileSpace::SetFileAttribs(url, &attribs);
    EXPECT_TRUE(Folder("disk://card")->DeleteFile(a));
}

TEST_F(DiskStorage, CopiesKeepTheirTimeAndAreNeverMadeOverThemselves) {
    const timespec times[] = {{1000, 0}, {2000, 0}};
    utimensat(AT_FDCWD, temp.Path("volumes/card/a.jpg").c_str(), times, 0);
    const FIFilePtr file = Open("disk://card/a.jpg");
    EXPECT_FALSE(file->CopyFileBegin("disk://card/a.jpg", nullptr, 0));
    long long total;
    // The folder "new" is made on the way. 7 bytes in chunks of 4 are 4, then 3, and 0 says that
    // nothing is left. The change time, 2000 from the second timespec, goes over to the copy.
    ASSERT_TRUE(file->CopyFileBegin("disk://card/new/copy.jpg", &total, 4));
    EXPECT_EQ(total, 7);
    EXPECT_EQ(file->CopyFileCopyChunk(4), 4);
    EXPECT_EQ(file->CopyFileCopyChunk(4), 3);
    EXPECT_EQ(file->CopyFileCopyChunk(4), 0);
    file->CopyFileEnd();
    EXPECT_EQ(Content(temp.Path("volumes/card/new/copy.jpg")), "picture");
    FIFile::FileAttribs attribs = {};
    Open("disk://card/new/copy.jpg")->GetFileAttribs(&attribs);
    EXPECT_EQ(attribs.modified, 2000u);
}

TEST_F(DiskStorage, AsksTheDesktopWithoutAShell) {
    // Takes the place of the gio command: it logs each argument with a | behind it and fails with
    // 3 unless asked to open. The file name below holds what a shell would expand or split, so the
    // log shows whether it arrived as one argument.
    Make("gio", "#!/bin/sh\nprintf '%s|' \"$@\" >> \"$GIO_LOG\"\n[ \"$1\" = open ] || exit 3\n");
    fs::permissions(temp.Path("gio"), fs::perms::owner_all);
    Make("volumes/card/$(id) 'x'", "");
    // Kept as a copy, since setenv may invalidate what getenv returned.
    const std::string path = getenv("PATH");
    setenv("PATH", (temp.Path() + ":" + path).c_str(), 1);
    setenv("GIO_LOG", temp.Path("log").c_str(), 1);
    const FUnicodeStr url("disk://card/$(id) 'x'");
    FFileSpace::Launch(url, nullptr);
    EXPECT_THROW(FFileSpace::MoveToTrash(url), FExceptionFileIO);  // the helper says so
    EXPECT_THROW(FFileSpace::MoveToTrash(FUnicodeStr("disk://card/none")), FExceptionFileNotFound);
    EXPECT_THROW(FFileSpace::Launch(FUnicodeStr("disk://card/../x"), nullptr), FExceptionFileNotFound);
    setenv("PATH", path.c_str(), 1);
    const std::string item = temp.Path("volumes/card/$(id) 'x'");
    // Just two calls are logged: for the missing files the helper was not run.
    EXPECT_EQ(Content(temp.Path("log")), "open|" + item + "|trash|" + item + "|");
}

TEST_F(DiskStorage, KnowsTheStandardFolders) {
    const auto url = [](int type) {
        return Text(FFileSpace::GetStandardFolderURL(static_cast<FFileSpace::StandardFolderType>(type)));
    };
    EXPECT_EQ(url(FFileSpace::SystemFolder), "disk://System/usr/");
    EXPECT_TRUE(Folder(url(FFileSpace::TemporaryFolder).c_str()));
    EXPECT_TRUE(url(FFileSpace::ApplicationFolder).ends_with("/"));
    // A type without a folder gives an empty URL.
    EXPECT_EQ(url(5), "");
}

}  // namespace
