/*
 * Checks the bytes of a bitmap made from a pixmap and the file made from a tone table. The pixmaps
 * lie over a small array of counting bytes, so each output byte shows which input byte it came
 * from. Refusals are seen from the return value of -1 or from a file that does not appear.
 */
#include "Library/lib_ImageProc/Src/FBitMapWriter.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <vector>

#include "tests/kit/TempFolder.h"

// Each pixel as blue, green, red; what fills a row up is nobody's old memory.
TEST(BitMapWriter, PutsTheHeaderBeforeTheRows) {
    unsigned char pixels[24];
    for (unsigned char& byte : pixels) byte = static_cast<unsigned char>(100 + (&byte - pixels));
    FPixmapTemplate<FPixelClass24RGB> narrow(pixels, 3, 2, 12);
    // Room for the header of 54 bytes, two rows of 12 and one byte more, whose 0xEE shows at the
    // end that nothing was written behind the rows.
    std::vector<unsigned char> output(54 + 24 + 1, 0xEE);
    EXPECT_EQ(ConvertObjectToBitMap(output.data(), narrow), 0);
    // The file size is 54 + 24 = 78. The height is -2 as a signed number, which in a bitmap means
    // that the top row comes first, so the rows are not turned over.
    std::vector<unsigned char> expected = {'B', 'M', 78, 0, 0, 0, 0, 0, 0,    0,    54,   0,    0, 0,  // file
                                           40,  0,   0,  0, 3, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF,        // size
                                           1,   0,   24, 0};
    expected.resize(54);
    for (unsigned char first : {100, 112}) {
        // Red and blue change places within each pixel: 100, 101, 102 become 102, 101, 100. The
        // three source bytes after the ninth are replaced by zeros.
        for (int i : {2, 1, 0, 5, 4, 3, 8, 7, 6}) expected.push_back(static_cast<unsigned char>(first + i));
        expected.insert(expected.end(), 3, 0);
    }
    expected.push_back(0xEE);
    EXPECT_EQ(output, expected);

    FPixmapTemplate<FPixelClass48RGB> wide(pixels, 1, 2, 8);
    EXPECT_EQ(ConvertObjectToBitMap(output.data(), wide), 0);
    EXPECT_EQ(output[28], 48);
    const std::vector<unsigned char> rows(output.begin() + 54, output.begin() + 70);
    // Samples of 16 bits swap as pairs and keep their own byte order: 100 to 105 turn into 104,
    // 105, 102, 103, 100, 101.
    EXPECT_THAT(rows, testing::ElementsAre(104, 105, 102, 103, 100, 101, 0, 0, 112, 113, 110, 111, 108, 109, 0, 0));
}

TEST(BitMapWriter, RefusesWhatTheHeaderCannotTell) {
    // 30,000 * 6 bytes * 20,000 rows are 3.6 billion, more than a signed 32-bit size holds. The
    // null pixels require that the refusal comes before any pixel is read.
    FPixmapTemplate<FPixelClass48RGB> large(nullptr, 30'000, 20'000);
    FPixmapTemplate<FPixelClassFlt32RGB> other(nullptr, 3, 2);
    unsigned char output[54];
    EXPECT_EQ(ConvertObjectToBitMap(output, large), -1);
    EXPECT_EQ(ConvertObjectToBitMap(output, other), -1);
}

TEST(DumpToneLUT, WritesTheFirstChannel) {
    TempFolder folder;
    std::vector<uint16_t> red(65'537, 7), other(65'537, 8);
    // One entry more than 65,536 and no file may appear. The accepted table gives 65,536 * 2 =
    // 131,072 bytes, the size of a single channel.
    for (uint32_t size : {65'536u, 65'537u}) {
        std::string path = folder.Path(std::to_string(size));
        FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16> table(red.data(), other.data(), other.data(), size);
        FPixelProc2::DumpToneLUT(&table, path.c_str());
        EXPECT_EQ(std::filesystem::exists(path), size == 65'536);
    }
    EXPECT_EQ(std::filesystem::file_size(folder.Path("65536")), 131'072u);
}
