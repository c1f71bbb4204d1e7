/*
 * Checks which embedded picture readThumbnail picks and in what form it returns it. Picture packs
 * one image section, and Thumbnail writes it with a whole container into a temporary folder and
 * reads it back through FileIOManager. JPEG data comes back with its start bytes and raw pixels as
 * a bitmap; files without a usable picture give an empty result or an error code.
 */
#include "VRF_ReadLib/cross/Thumbnail.h"

#include <gtest/gtest.h>

#include <fstream>

#include "VRF_ReadLib/cross/FileIOManager.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

namespace {

FileSection Picture(uint32_t format, uint32_t columns, uint32_t rows, std::span<const uint8_t> data) {
    ByteWriter out;
    out.Text("IMA2").Zeros(8).Put(format).Put(columns).Put(rows).Put(0u).Bytes(data);
    return {"IMA2", out.Take()};
}

// A file with a preview, sensor data, and more pictures.
std::vector<uint8_t> Thumbnail(E_THUMBNAIL kind, const std::vector<FileSection>& more, uint32_t markBits = 0) {
    const SyntheticCamera camera(37, SyntheticCamera::Frame::Tiny, true);
    std::vector<FileSection> sections = camera.Sections(camera.Expose(FlatScene()));
    sections.insert(sections.end(), more.begin(), more.end());
    ContainerHeader header = camera.header;
    header.markBits = markBits;

    const TempFolder folder;
    const std::string path = folder.Path("picture.vrf");
    const std::vector<uint8_t> file = WriteContainer(header, sections);
    // The stream is a temporary, so the file is closed at the end of this statement and complete
    // before it is read.
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());
    int status;
    std::vector<uint8_t> picture;
    // The answer is dropped here; a failure shows as an empty picture.
    FileIOManager(PRODUCT_DIR "/", status).readThumbnail(path, kind, picture);
    return picture;
}

TEST(Thumbnail, JpegsComeWithTheirStart) {
    const std::vector<uint8_t> jpeg = {0xFF, 0xD8, 1, 2}, cut = {1, 2}, monochrome = {0xFF, 0xD8, 3};
    const FileSection third = Picture(25, 0, 0, jpeg), fourth = Picture(18, 0, 0, monochrome);
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_COLOR, {third, fourth}), jpeg);
    // Data of format 26 comes without the bytes 0xFF 0xD8, which are put in front: {1, 2} becomes
    // {0xFF, 0xD8, 1, 2}.
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_COLOR, {Picture(26, 0, 0, cut)}), jpeg);
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_MONOCHROME, {third, fourth}), monochrome);
    // Without a picture of format 18, the color one is returned instead.
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_MONOCHROME, {third}), jpeg);
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_AS_TAKEN, {third, fourth}), jpeg);
    // The value 2 in markBits makes "as taken" mean the monochrome picture.
    EXPECT_EQ(Thumbnail(E_THUMBNAIL_AS_TAKEN, {third, fourth}, 2), monochrome);
    EXPECT_TRUE(Thumbnail(E_THUMBNAIL_COLOR, {Picture(99, 0, 0, jpeg)}).empty());
    EXPECT_TRUE(Thumbnail(E_THUMBNAIL_COLOR, {}).empty());
}

TEST(Thumbnail, PixelsBecomeABitmap) {
    // Two rows of one pixel, filled up to four bytes.
    const std::vector<uint8_t> rows = {1, 2, 3, 0, 4, 5, 6, 0};
    const std::vector<uint8_t> bitmap = Thumbnail(E_THUMBNAIL_COLOR, {Picture(3, 1, 2, rows)});
    ASSERT_EQ(bitmap.size(), 62u);
    // Rows come out bottom first and each pixel with its channels reversed, while the filler byte
    // stays last: {1, 2, 3, 0} is now the second row, as {3, 2, 1, 0}. The 54 bytes before them
    // are the bitmap's headers.
    EXPECT_EQ(std::vector<uint8_t>(bitmap.begin() + 54, bitmap.end()), (std::vector<uint8_t>{6, 5, 4, 0, 3, 2, 1, 0}));
    EXPECT_EQ(std::vector<uint8_t>(bitmap.begin(), bitmap.begin() + 6), (std::vector<uint8_t>{'B', 'M', 62, 0, 0, 0}));
    EXPECT_EQ(bitmap[18], 1);
    EXPECT_EQ(bitmap[22], 2);

    // The size computed from these dimensions doesn't fit into 32 bits, and 8 bytes of data are
    // far too few for it, so no bitmap may be made.
    EXPECT_TRUE(Thumbnail(E_THUMBNAIL_COLOR, {Picture(3, 0xFFFFFFFF, 0xFFFFFFFF, rows)}).empty());
}

TEST(Thumbnail, OnlySingleFrameFilesHaveOne) {
    const TempFolder folder;
    int status;
    const FileIOManager files(PRODUCT_DIR "/", status);
    std::vector<uint8_t> picture;
    for (const auto& [name, content, answer] : {std::tuple{"a.vri", "QELi", EmWrongFile},
                                                {"a.avi", "RIFF", EmWrongFile},
                                                {"a.vrf", "QELi", EmWrongFile},
                                                {"a.jpg", "", EmBeyondEnd}}) {
        std::ofstream(folder.Path(name)) << content;
        EXPECT_EQ(files.readThumbnail(folder.Path(name), E_THUMBNAIL_COLOR, picture), answer) << name;
    }
    EXPECT_EQ(files.readThumbnail(folder.Path("missing.vrf"), E_THUMBNAIL_COLOR, picture), EmNotOpened);
}

}  // namespace
