/*
 * Checks how tag directories and multi-frame headers are read from bytes that the tests build
 * themselves. Each test writes its bytes to one file in a temporary folder, opens it with the
 * fixture's reader and has the function under test fill the fixture's info, whose tags are then
 * mostly compared as text. A tag without a readable value shows as "none".
 */
#include "VRF_ReadLib/cross/FileIOIFD.h"

#include <gtest/gtest.h>

#include <fstream>

#include "VRF_ReadLib/cross/FileIOHeader.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/Container.h"

namespace {

struct ReadingDirectories : testing::Test {
    TempFolder folder;
    FileIORead file;
    ImageFileInfo info;

    void Open(const std::vector<uint8_t>& content) {
        // The stream is a temporary, so the file is flushed and closed when this statement ends,
        // before openRead looks at it.
        std::ofstream(folder.Path("file")).write(reinterpret_cast<const char*>(content.data()), content.size());
        ASSERT_EQ(file.openRead(folder.Path("file")), EmOk);
    }
    std::string Text(uint32_t tagId) const {
        std::string text = "none";
        info.tags.getTagValue(tagId, text);
        return text;
    }
};

// A TIFF block 8 bytes into a file.
TEST_F(ReadingDirectories, EachHasItsTagIds) {
    ByteWriter tiff(std::endian::big);
    tiff.Text("MM").Put(uint16_t{42}).Put(0u);
    // Returns where the directory begins, counted from the start of the TIFF block. A directory
    // must be written before those that point to it, so the main one comes last.
    auto put = [&](const std::vector<FileTag>& tags, uint32_t next = 0) {
        const auto position = static_cast<uint32_t>(tiff.Size());
        tiff.Put(static_cast<uint16_t>(tags.size()));
        PutTags(tiff, tags, 0, next);
        return position;
    };
    const uint32_t thumbnail = put({TextTag(1, "thumbnail")});
    const uint32_t raw = put({TextTag(1, "raw picture")});
    const uint32_t interop = put({TextTag(1, "R98")});
    const uint32_t more = put({TextTag(2, "more")});
    const uint32_t exif = put({TextTag(1, "exif"), TextTag(315, "Ren\xE9"), {0xA005, 4, {interop}}}, more);
    const uint32_t main = put({TextTag(315, "Ren\xE9"), {330, 4, {thumbnail, raw}}, {0x8769, 4, {exif}}}, thumbnail);
    // Only now is the position known that belongs in the header's placeholder at byte 4.
    tiff.Set(4, main);
    Open(ByteWriter().Zeros(8).Bytes(tiff.Get()).Take());

    info.header.fileType = EmFileType::DNG;
    ASSERT_EQ(readIdf(file, info, 8), EmOk);
    EXPECT_TRUE(info.exifBigEndian);
    // The same bytes give an empty text in the main directory but stay whole as tag 315 under
    // Exif.
    EXPECT_EQ(Text(EmTagID::Ifd0 + Tag::Artist), "");
    EXPECT_EQ(Text(EmTagID::Ifd1 + 1), "thumbnail");
    EXPECT_EQ(Text(EmTagID::Exif + 1), "exif");
    EXPECT_EQ(Text(EmTagID::Exif + 2), "more");
    EXPECT_EQ(Text(EmTagID::Exif + 315), "Ren\xE9");
    EXPECT_EQ(Text(EmTagID::Interop + 1), "R98");
    // The thumbnail is listed under 330 too, yet tag 1 here must come from the raw picture.
    EXPECT_EQ(Text(EmTagID::SubIfd + 1), "raw picture");
}

TEST_F(ReadingDirectories, OnlySoundEntriesHaveValues) {
    ByteWriter entries;
    entries.Put(uint16_t{1}).Put(uint16_t{99}).Put(2000000u).Put(0u);  // more than anybody needs
    entries.Put(uint16_t{2}).Put(uint16_t{4}).Put(0u).Put(7u);         // a number is there even without a count
    entries.Put(uint16_t{3}).Put(uint16_t{13}).Put(1u).Put(0u);        // no such type
    Open(entries.Get());
    // The status is bad, but what could be read is kept: tag 1 is found without a value, and tag 2
    // has its number.
    EXPECT_EQ(readEntries(file, info.tags, 3, 0, 0), EmUnreadable);
    EXPECT_NE(info.tags.findIfdEntry(1), nullptr);
    EXPECT_EQ(Text(1), "none");
    EXPECT_EQ(Text(2), "7");
}

TEST_F(ReadingDirectories, MultiFrameHeaderHasSortDataBeforeItsSettings) {
    ContainerHeader header;
    header.captureSettings = {{1, 4, {70000}}};
    std::vector<uint8_t> content = WriteContainer(header, {});
    const std::string_view sortData = "sorted by frames";
    content.insert(content.begin() + 52, sortData.begin(), sortData.end());
    for (const size_t start : {0, 100}) {  // of the header in the file
        // In the second round the header begins at 100, so reading starts at 104, behind the four
        // bytes of its mark.
        content.insert(content.begin(), start, 'x');
        Open(content);
        info = {};
        info.header.fileType = EmFileType::VRI;
        ASSERT_EQ(readHeader(file, info, start + 4), EmOk);
        std::vector<uint8_t> bytes;
        EXPECT_EQ(info.tags.getTagValue(EmTagID::SortData, bytes), EmOk);
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()), sortData);
        EXPECT_EQ(Text(EmTagID::Setting + 1), "70000");
    }
}

}  // namespace
