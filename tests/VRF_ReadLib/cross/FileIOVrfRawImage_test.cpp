/*
 * Checks the decoding of raw image sections, from the bytes on disk to the pixels in the caller's
 * buffer. The helpers build tiny sections of 4 x 2 pixels in two codings; RawFile writes one to
 * disk together with calibration data, fills in the directory and calls the reader with the codec
 * library. The tests then compare single pixels, sizes and statuses, also for frames at an offset
 * and for broken rows.
 */
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fstream>

#include "BuildSettings.h"
#include "tests/VRF_ReadLib/cross/TaggedFile.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/DifferenceCoder.h"
#include "tools/camera/Sections.h"

namespace {

using testing::ElementsAre;

constexpr int Columns = 4, Rows = 2;

ByteWriter Section(uint32_t format, uint32_t dataSize) {
    ByteWriter out;
    out.Text("IMAG").Put(0u).Put(3u).Put(format).Put(uint32_t{Columns}).Put(uint32_t{Rows}).Put(dataSize);
    return out;
}

// Three planes of 12-bit samples; each is the one before plus 1000.
std::vector<uint8_t> Section30() {
    // The planes are coded first because the section states their sizes ahead of the data. The
    // sizes leave out the padding to 16 bytes, so the reader has to round up to find the next
    // plane.
    ByteWriter data;
    std::vector<uint32_t> sizes;
    for (uint16_t first : {0, 1000, 2000}) {
        std::vector<uint16_t> samples(Columns * Rows);
        for (uint16_t& sample : samples) sample = first++;
        const std::vector<uint8_t> coded = CodePlane(samples, Columns, 100);
        sizes.push_back(static_cast<uint32_t>(coded.size()));
        data.Bytes(coded).Align(16);
    }
    ByteWriter out = Section(30, static_cast<uint32_t>(data.Size()));
    // 100 is the start value given to CodePlane. The 3 above the ten bits makes the stored number
    // 3172, which must still be taken as 100.
    for (int i = 0; i < 4; ++i) out.Put(uint16_t{100 | 3 << 10});  // ten bits count
    for (int i = 0; i < 14; ++i) out.Put(i < 13 ? CodeTableEntry(i) : uint16_t{0});
    for (uint32_t size : sizes) out.Put(size);
    return out.Bytes(data.Get()).Take();
}

// Symbol i is coded by its own ten bits and stands for a step of i - 512. `ends`: where each row ends.
std::vector<uint8_t> Section06(const std::vector<uint32_t>& starts) {
    ByteWriter out = Section(6, 0);
    for (int i = 0; i < 1024; ++i) out.Put(static_cast<int16_t>(i - 512));
    // The length of the code is in the upper five bits and the code itself in the lower 27.
    for (uint32_t i = 0; i < 1024; ++i) out.Put(10u << 27 | i);
    std::vector<uint8_t> row(15);  // four pixels of three symbols: 120 bits
    for (int i = 0; i < 12; ++i) {
        const int symbol = 512 + i;
        // Bits go in from the highest down. The first bit of symbol 1 is bit 10 of the row, which
        // is bit 5 of byte 1.
        for (int bit = 0; bit < 10; ++bit)
            row[(10 * i + bit) / 8] |= (symbol >> (9 - bit) & 1) << (7 - (10 * i + bit) % 8);
    }
    for (int y = 0; y < Rows; ++y) out.Bytes(row);
    // The list behind the rows tells where each one begins: two rows of 15 bytes need 0 and 15.
    for (uint32_t start : starts) out.Put(start);
    return out.Take();
}

// Reads a file that holds this section and calibration data.
struct RawFile : TaggedFile {
    TempFolder folder;
    RawImageInfo raw;
    std::vector<uint8_t> image = std::vector<uint8_t>(1000), work = std::vector<uint8_t>(1000);

    int Read(const std::vector<uint8_t>& section) {
        const FileSection calibration = CalibrationSection(std::vector<uint8_t>{1, 2, 3}, 0, std::endian::little);
        const auto size = static_cast<uint32_t>(section.size());
        // A frame base above zero is filled with other bytes, so the section really lies there. A
        // negative one adds nothing, and the section stays at the start of the file.
        const std::string before(static_cast<size_t>(std::max<int64_t>(frameBase, 0)), 'x');
        directory.entries = {{0, size, "IMAG"}, {size, static_cast<uint32_t>(calibration.bytes.size()), "CAMF"}};
        path = folder.Path("raw");
        std::ofstream out(path, std::ios::binary);
        out << before;
        out.write(reinterpret_cast<const char*>(section.data()), size);
        out.write(reinterpret_cast<const char*>(calibration.bytes.data()), calibration.bytes.size());
        // Without this the last bytes could still be in the stream's buffer when the file is read.
        out.close();
        return readVrfRawImage(UnManagedDll(PRODUCT_DIR "/huffcodec.dylib"), *this, folder.Path(), image, work, raw);
    }
    template <class Number>
    std::vector<Number> Image(size_t first, size_t count) const {
        // `first` counts numbers, not bytes: with three channels, pixel 7 begins at 21.
        std::vector<Number> numbers(count);
        std::memcpy(numbers.data(), image.data() + first * sizeof(Number), count * sizeof(Number));
        return numbers;
    }
};

TEST(FileIOVrfRawImage, OlderCodingsHaveThreeChannelsAPixel) {
    RawFile newer;
    ASSERT_EQ(newer.Read(Section30()), 0);
    EXPECT_THAT(newer.Image<float>(21, 3), ElementsAre(7, 1007, 2007));
    EXPECT_EQ(newer.raw.size, 12 * Columns * Rows);
    EXPECT_EQ(newer.raw.calibrationData.data()[2], 3);
    EXPECT_EQ(newer.rawDataFormat, 30u);

    RawFile older;
    // The coding is the same, and only the camera model makes the samples 16-bit integers instead
    // of floats: 6 bytes a pixel, not 12.
    older.Set(EmTagID::Property + Tag::Model, OLD_CAMERA_MODELS[9]);
    ASSERT_EQ(older.Read(Section30()), 0);
    EXPECT_THAT(older.Image<uint16_t>(21, 3), ElementsAre(7, 1007, 2007));
    EXPECT_EQ(older.raw.size, 6 * Columns * Rows);

    RawFile oldest;
    ASSERT_EQ(oldest.Read(Section06({0, 15})), 0);
    // Steps add up along the row for each channel. Pixel 0 has the steps 0, 1, 2 and pixel 1 has
    // 3, 4, 5, which gives 3, 5, 7. The second row starts over.
    EXPECT_THAT(oldest.Image<int16_t>(0, 6), ElementsAre(0, 1, 2, 3, 5, 7));
    EXPECT_THAT(oldest.Image<int16_t>(12, 3), ElementsAre(0, 1, 2));
}

// Planes may be wider than the picture by their special pixels. The rows of older formats count, else the columns.
TEST(FileIOVrfRawImage, APlaneOfFullResolutionHalvesThePixels) {
    // Either half the columns and rows with 24 bytes a pixel, or all pixels with 12.
    constexpr uint64_t full = 2944 * 1888 * 24, three = 5888 * 3776 * 12;
    const struct {
        uint32_t format;
        uint16_t columns[3], rows[3];
        uint64_t size;
    } cases[] = {
        {31, {2944, 2944, 2944}, {1888, 1888, 3776}, full}, {32, {2944, 2944, 5888}, {1888, 1888, 1888}, three},
        {35, {3000, 3000, 5900}, {1888, 1888, 3776}, full}, {36, {3000, 3000, 5900}, {1888, 1888, 3776}, full},
        {39, {2944, 2944, 5888}, {1888, 1888, 3776}, full}, {39, {3000, 3000, 5900}, {1888, 1888, 3776}, three}};
    // For 32 the third plane has all 5888 columns but only 1888 rows, so nothing is halved. For 39
    // the width must match exactly: 5888 halves the pixels and 5900 does not, even with all 3776
    // rows.
    for (const auto& c : cases) {
        ImageSectionHeader section;
        section.dataFormat = c.format, section.columns = 5888, section.rows = 3776;
        EXPECT_EQ(DecodedSize(section, c.columns, c.rows), c.size) << c.format;
    }
}

TEST(FileIOVrfRawImage, SectionsOfAFrameCountFromItsBase) {
    for (int64_t base : {1000, -1000}) {
        RawFile file;
        file.frameBase = base;
        ASSERT_EQ(file.Read(Section06({0, 15})), 0) << base;
        EXPECT_THAT(file.Image<int16_t>(0, 6), ElementsAre(0, 1, 2, 3, 5, 7));
        EXPECT_EQ(file.raw.calibrationData.data()[2], 3);
        // Adding any offset to this base would overflow, so it has to be refused before the sum is
        // made.
        file.frameBase = INT64_MAX;
        EXPECT_EQ(readVrfRawImageDataformat(file), EmBeyondEnd);
    }
}

TEST(FileIOVrfRawImage, UnknownCodingsAreCopied) {
    RawFile file;
    ASSERT_EQ(file.Read(Section(43, 4).Put(0x01020304u).Take()), 0);
    EXPECT_THAT(file.Image<uint32_t>(0, 2), ElementsAre(0x01020304u, 0u));
    EXPECT_EQ(file.raw.size, 0);
    // The file has enough data, but 1001 bytes are one more than the image buffer holds.
    EXPECT_EQ(file.Read(Section(43, 1001).Zeros(2000).Take()), EmBeyondEnd);
}

// Rows that begin before the one above ends, or behind the data, leave the image black.
TEST(FileIOVrfRawImage, BrokenRowsAreNotDecoded) {
    // The rows take 30 bytes in all, so 31 lies behind them. The call still returns 0, and only
    // the untouched image shows that nothing was decoded.
    for (const std::vector<uint32_t>& starts : {std::vector<uint32_t>{15, 0}, {0, 31}, {0, 0xFFFFFFFF}}) {
        RawFile file;
        ASSERT_EQ(file.Read(Section06(starts)), 0);
        EXPECT_EQ(file.image, std::vector<uint8_t>(1000));
    }
    RawFile file;
    // Too small even for the 30 bytes of the rows.
    file.work.resize(20);
    EXPECT_EQ(file.Read(Section06({0, 15})), EmBeyondEnd);
}

}  // namespace
