/*
 * Tests how images leave the cache for the bridge and come back, from memory or from files in a
 * spill folder. The fixture gives the cache a temporary folder and no bridge memory, so that what
 * is sent goes to a file at once; Send stores an image under a label, and List and SpillFolder
 * show what lies on disk. The tests go through damaged and missing files, replacing, flushing,
 * sweeping and a change of location. The last ones cover pixel maps and rows that are kept under a
 * name of the caller.
 */
#include "Library/lib_ImageProc/Src/FMemBridge.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <list>

#include "Library/lib_ImageProc/Src/FCache.h"
#include "Library/lib_ImageProc/Src/FIPMCommon.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/TempFolder.h"

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

// Names of the entries of a folder, in order.
std::vector<std::string> List(const std::string& folder) {
    // directory_iterator promises no order, so the names are sorted before ElementsAre compares
    // them one by one.
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
    std::sort(names.begin(), names.end());
    return names;
}

void WriteFile(const std::string& path, const std::string& text = "x") { std::ofstream(path) << text; }

class MemBridge : public testing::Test {
protected:
    MemBridge() {
        m_Cache.SetMemBridgeLocation(m_Folder.Path().c_str());
        m_Cache.SetMemBridgeMemory(0);
    }
    // Runs before the members are destroyed, so the objects are let go while their buffers in
    // m_Memory still exist.
    ~MemBridge() override { FICache::Create()->FreeCallerMemoryObjects(); }

    FICacheObject* Image(uint32_t rows = 10) {
        // 1184 bytes come ahead of the pixels, and a row of ten 16-bit samples takes 20, so the
        // usual ten rows make 1384. m_Memory owns the buffer until the test ends.
        m_Memory.emplace_back(1184 + 20 * rows);
        return FIPMCommon::CreateCahceImageFromPtr(m_Memory.back().data(), 1184 + 20 * rows, "image", "file",
                                                   FPixmap::Mono16, 10, rows);
    }
    // Makes a new image each time, so sending a label twice sends two objects.
    void Send(const char* label, const char* fileLabel = "") {
        FICacheObject* object = Image();
        object->SetLabel(FUnicodeStr(label));
        object->SetFileLabel(FUnicodeStr(fileLabel));
        m_Cache.SendObjectToMemBridge(object, nullptr);
    }
    // Works once something has been written to a file: before that the location is empty and at(0)
    // throws. With several entries it takes the first by name.
    std::string SpillFolder() { return m_Folder.Path(List(m_Folder.Path()).at(0)); }

    TempFolder m_Folder;
    FCache m_Cache;
    std::list<std::vector<unsigned char>> m_Memory;
};

TEST_F(MemBridge, BringsAnImageBackWithoutItsOldAddresses) {
    FICacheObject* image = Image();
    CacheImageRecord* record = CacheImageRecord::Of(image);
    record->m_bValid = true;
    record->m_dSharpness = 3.5;
    record->m_adCarried[14] = 7;
    // Gives the image a line buffer of its own, a pointer that the restored record must not take
    // over.
    FIPMCommon::AddLineBuffer(image, 5);
    record->MapAs<FPixelClass16Mono>()->PixelAt(9, 9)->Set(1234);
    m_Cache.SendObjectToMemBridge(image, nullptr);

    // Made after the source, so m_Memory.back() below is the buffer of the target.
    FICacheObject* target = Image();
    EXPECT_TRUE(m_Cache.ExistsInMemBridge("image"));
    EXPECT_TRUE(m_Cache.AccessObjectFromMemBridge("image", target));
    CacheImageRecord* restored = CacheImageRecord::Of(target);
    EXPECT_TRUE(restored->m_bValid);
    EXPECT_EQ(restored->m_dSharpness, 3.5);
    EXPECT_EQ(restored->m_adCarried[14], 7);
    EXPECT_EQ(restored->m_pMutex, &target->GetMutex());
    EXPECT_EQ(restored->m_pLineBuffer, nullptr);
    ASSERT_TRUE(CacheImageRecord::IsIn(target));
    EXPECT_EQ(static_cast<void*>(restored->m_pPixmap->GetBuffer()), m_Memory.back().data() + 1184);
    // The last sample of the last row, which shows that the pixels came back up to their end.
    EXPECT_EQ(*restored->MapAs<FPixelClass16Mono>()->PixelAt(9, 9), 1234);
}

// Each image has 1,384 bytes.
TEST_F(MemBridge, WritesFilesOnlyWhenMemoryIsShort) {
    // Two images take 2768 bytes and fit, a third makes 4152 and doesn't.
    m_Cache.SetMemBridgeMemory(4000);
    Send("a");
    Send("b");
    EXPECT_THAT(List(m_Folder.Path()), ElementsAre());
    // Makes "a" the more recently used of the two, so "b" has to go when "c" arrives. Numbers
    // start at 100 in the order of sending, which gives "b" the file 101.
    EXPECT_TRUE(m_Cache.AccessObjectFromMemBridge("a", Image()));
    Send("c");
    EXPECT_THAT(List(SpillFolder()), ElementsAre("LMR101_4K9.bin"));  // nobody wanted "b" since
    for (const char* label : {"a", "b", "c"}) {
        EXPECT_TRUE(m_Cache.ExistsInMemBridge(label));
        EXPECT_TRUE(m_Cache.AccessObjectFromMemBridge(label, Image()));
    }
    EXPECT_TRUE(m_Cache.DeleteMemBridge());
    EXPECT_THAT(List(m_Folder.Path()), ElementsAre());
}

TEST_F(MemBridge, TellsWhenNothingCameBack) {
    Send("whole");
    Send("cut");
    Send("gone");
    std::string folder = SpillFolder();
    // Less than the 1384 bytes that were written, so the file of "cut" ends too early.
    fs::resize_file(folder + "/LMR101_4K9.bin", 1000);
    fs::remove(folder + "/LMR102_4K9.bin");
    FICacheObject* target = Image();
    for (const char* label : {"cut", "gone", "unknown"}) {
        EXPECT_FALSE(m_Cache.ExistsInMemBridge(label)) << label;
        EXPECT_FALSE(m_Cache.AccessObjectFromMemBridge(label, target)) << label;
    }
    // The target has to match in size: one row less (1364 bytes) is refused, and so is one row
    // more (1404), though the image would fit into it.
    EXPECT_FALSE(m_Cache.AccessObjectFromMemBridge("whole", Image(9)));
    EXPECT_FALSE(m_Cache.AccessObjectFromMemBridge("whole", Image(11)));
    EXPECT_TRUE(m_Cache.AccessObjectFromMemBridge("whole", target));
    // The entry outlives its file, so the first deletion still finds something to delete and the
    // second doesn't.
    EXPECT_TRUE(m_Cache.DeleteObjectFromMemBridge("gone"));
    EXPECT_FALSE(m_Cache.DeleteObjectFromMemBridge("gone"));
}

TEST_F(MemBridge, WritesOthersCannotReadAndLeavesNothingHalfWritten) {
    // Going over the file size limit raises SIGXFSZ, which ends the process by default. When it is
    // ignored, the write fails with an error instead.
    auto onLimit = signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // 1000 bytes are too few for an image of 1384. The hard limit stays as it was, so the old soft
    // limit can be set again afterwards.
    rlimit small = {1000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    Send("too large");
    setrlimit(RLIMIT_FSIZE, &old);
    signal(SIGXFSZ, onLimit);
    EXPECT_FALSE(m_Cache.ExistsInMemBridge("too large"));
    // The folder has been made, but the part of the file that did fit must be gone.
    EXPECT_THAT(List(SpillFolder()), ElementsAre());

    Send("twice");
    // The failed image used up number 100 and the first "twice" took 101, so the file that remains
    // is 102: the new image has replaced the old one.
    Send("twice");
    EXPECT_THAT(List(SpillFolder()), ElementsAre("LMR102_4K9.bin"));
    EXPECT_EQ(fs::status(SpillFolder()).permissions(), fs::perms::owner_all);
    fs::remove_all(SpillFolder());  // somebody tidies up
    // The cache has to make its folder anew, as the one it knew is gone.
    Send("again");
    EXPECT_TRUE(m_Cache.ExistsInMemBridge("again"));
}

TEST_F(MemBridge, FlushesByFileLabel) {
    const char* names[] = {"a", "b", "c", "d"};
    const char* fileLabels[] = {"Pre,WindowId:1", "Pre,WindowId:3", "Raw,WindowId:3", "Raw,WindowId:33"};
    for (int i = 0; i < 4; ++i) Send(names[i], fileLabels[i]);
    // Joins the names that are still there, so "abd" means that "c" alone is gone.
    auto left = [&] {
        std::string text;
        for (const char* name : names) text += m_Cache.ExistsInMemBridge(name) ? name : "";
        return text;
    };
    FUnicodeStr fileLabel = "Raw,WindowId:3", fragment = ",WindowId:3";
    // Compares whole file labels: "c" goes, while "d" with WindowId:33 stays.
    m_Cache.FlushMemBridgeFile(fileLabel);
    EXPECT_EQ(left(), "abd");
    // Looks for the fragment anywhere in the file label. WindowId:33 contains WindowId:3, so "d"
    // goes together with "b".
    m_Cache.FlushMemBridge(fragment);
    EXPECT_EQ(left(), "a");
    EXPECT_THAT(List(SpillFolder()), ElementsAre("LMR100_4K9.bin"));
}

TEST_F(MemBridge, SweepsOnlyWhatEnginesLeftBehind) {
    Send("mine");
    // Read before the second cache adds its folder, as the order of the two names isn't known.
    std::string mine = List(m_Folder.Path()).at(0);
    FCache other;  // a second engine of this process
    other.SetMemBridgeLocation(m_Folder.Path().c_str());
    other.SetMemBridgeMemory(0);
    other.SendObjectToMemBridge(Image(), nullptr);
    fs::create_directory(m_Folder.Path("LMR4000000_0_4K9"));  // nobody's
    WriteFile(m_Folder.Path("LMR4000000_0_4K9/LMR100_4K9.bin"));
    fs::create_directory(m_Folder.Path("LMR4000001_0_4K9"));
    // A file that isn't the engine's own keeps its folder from being removed.
    WriteFile(m_Folder.Path("LMR4000001_0_4K9/holiday.jpg"));
    WriteFile(m_Folder.Path("LMR100_4K9.bin"));

    EXPECT_TRUE(m_Cache.DeleteMemBridge());
    EXPECT_FALSE(m_Cache.ExistsInMemBridge("mine"));
    EXPECT_TRUE(other.ExistsInMemBridge("image"));
    std::vector<std::string> names = List(m_Folder.Path());
    // Of five entries, the folder of m_Cache and the one numbered 4000000 are gone. The folder of
    // the other cache, the one with the picture and the loose file remain.
    EXPECT_EQ(names.size(), 3u);
    EXPECT_FALSE(fs::exists(m_Folder.Path(mine)));
    EXPECT_TRUE(fs::exists(m_Folder.Path("LMR4000001_0_4K9/holiday.jpg")));
    EXPECT_TRUE(fs::exists(m_Folder.Path("LMR100_4K9.bin")));
}

TEST(MemBridgeFolder, WaitsForASweepWhenMemoryIsShort) {
    const TempFolder place;
    auto folder = std::make_unique<FMemBridgeFolder>();
    ASSERT_TRUE(folder->Make(place.Path()));
    {
        // Lasts until the end of the block, so the folder object is destroyed during the shortage
        // and leaves its folder behind. The sweep afterwards has memory again and removes it.
        const MemoryShortage shortage(1);
        folder.reset();
    }
    EXPECT_THAT(List(place.Path()), testing::SizeIs(1));
    EXPECT_TRUE(FMemBridgeFolder::Sweep(place.Path()));
    EXPECT_THAT(List(place.Path()), ElementsAre());
}

TEST_F(MemBridge, KeepsItsLocationWhenItIsThere) {
    EXPECT_EQ(m_Cache.GetMemBridgeLocation(), m_Folder.Path().c_str());
    // Setting a location creates nothing in it yet.
    EXPECT_THAT(List(m_Folder.Path()), ElementsAre());
    // The last letter takes two bytes in UTF-8, so a path outside ASCII has to work too.
    std::string accent = m_Folder.Path("Jos\xC3\xA9");
    fs::create_directory(accent);
    m_Cache.SetMemBridgeLocation(accent.c_str());
    Send("image");
    EXPECT_EQ(List(accent).size(), 1u);

    // Where the wanted location doesn't exist, the cache falls back on TMPDIR. The variable is set
    // for this one call, so that other tests don't see it.
    setenv("TMPDIR", accent.c_str(), 1);
    m_Cache.SetMemBridgeLocation(m_Folder.Path("missing").c_str());
    unsetenv("TMPDIR");
    EXPECT_EQ(m_Cache.GetMemBridgeLocation(), accent.c_str());
    // The folder made for "image" has gone with the change of location, although the new location
    // is the same place.
    EXPECT_THAT(List(accent), ElementsAre());
    EXPECT_FALSE(fs::exists(m_Folder.Path("missing")));
}

TEST_F(MemBridge, KeepsPixelMaps) {
    uint16_t pixels[6] = {1, 2, 3, 4, 5, 6}, back[8] = {};
    // The map has 6 samples. A target with 5 is refused, one with 8 is accepted although its rows
    // are longer: the samples arrive one after another, and the last two places stay 0.
    FPixmapTemplate<FPixelClass16Mono> map(pixels, 3, 2), small(back, 5, 1), large(back, 4, 2);
    m_Cache.SendPixmaptoMemBridge("map", &map);
    EXPECT_FALSE(m_Cache.AccessPixmapFromMemBridge("map", &small));
    EXPECT_FALSE(m_Cache.AccessPixmapFromMemBridge("other", &large));
    EXPECT_TRUE(m_Cache.AccessPixmapFromMemBridge("map", &large));
    EXPECT_THAT(back, ElementsAre(1, 2, 3, 4, 5, 6, 0, 0));
}

TEST_F(MemBridge, KeepsRowsUnderANameOfTheCaller) {
    FICacheObject* image = Image();
    CacheImageRecord::Of(image)->MapAs<FPixelClass16Mono>()->PixelAt(9, 9)->Set(1234);
    // Rather the start of a file name than a folder: with "_SM" it gives capture_SM. Both lambdas
    // hold it by reference, so the new value further down reaches them.
    std::string folder = m_Folder.Path("capture");
    auto send = [&](FPixmap::Type type) {
        return m_Cache.SendPixmapOfObjectToMemBridge(folder.c_str(), "_SM", image, type);
    };
    FICacheObject* target = Image();
    auto access = [&] {
        return m_Cache.AccessPixmapOfObjectFromMemBridge(folder.c_str(), "_SM", target, FPixmap::SMono16);
    };
    // The answer is 1 here too, yet nothing can be read back as SMono16. This has to come before
    // the next send, whose file would be found instead.
    EXPECT_EQ(send(FPixmap::RGB48), 1);
    EXPECT_EQ(access(), -3);
    EXPECT_EQ(send(FPixmap::SMono16), 1);
    // 10 x 10 samples of 2 bytes: the pixels alone, without the 1184 bytes ahead of them.
    EXPECT_EQ(fs::file_size(folder + "_SM"), 200u);
    EXPECT_EQ(access(), 1);
    EXPECT_EQ(*CacheImageRecord::Of(target)->MapAs<FPixelClass16Mono>()->PixelAt(9, 9), 1234);
    // One byte short, which gets another answer than the missing file did.
    fs::resize_file(folder + "_SM", 199);
    EXPECT_EQ(access(), -4);
    // Its parent folder doesn't exist, so the file can't be created.
    folder = m_Folder.Path("missing/capture");
    EXPECT_EQ(send(FPixmap::SMono16), -1);
}

}  // namespace
