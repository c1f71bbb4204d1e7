#include "Library/lib_ImageProc/Src/FBitMapWriter.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <vector>

#include "tests/kit/TempFolder.h"

TEST(BitMapWriter, PutsTheHeaderBeforeTheRowsAsTheyLie) {
    unsigned char pixels[18];
    for (unsigned char& byte : pixels) byte = static_cast<unsigned char>(100 + (&byte - pixels));
    FPixmapTemplate<FPixelClass24RGB> map(pixels, 3, 2);
    std::vector<unsigned char> output(54 + 18 + 1, 0xEE);
    EXPECT_EQ(ConvertObjectToBitMap(output.data(), &map, 3, 24), 0);
    std::vector<unsigned char> expected = {'B', 'M', 72, 0, 0, 0, 0, 0, 0,    0,    54,   0,    0, 0,  // file
                                           40,  0,   0,  0, 3, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF,        // size
                                           1,   0,   24, 0};
    expected.resize(54);
    expected.insert(expected.end(), pixels, pixels + 18);
    expected.push_back(0xEE);
    EXPECT_EQ(output, expected);
}

TEST(BitMapWriter, RefusesWhatTheHeaderCannotTell) {
    FPixmapTemplate<FPixelClass48RGB> map(nullptr, 30'000, 20'000);
    unsigned char output[54];
    EXPECT_EQ(ConvertObjectToBitMap(output, &map, 3, 48), -1);
}

TEST(DumpToneLUT, WritesTheFirstChannel) {
    TempFolder folder;
    std::vector<uint16_t> red(65'537, 7), other(65'537, 8);
    for (uint32_t size : {65'536u, 65'537u}) {
        std::string path = folder.Path(std::to_string(size));
        FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16> table(red.data(), other.data(), other.data(), size);
        FPixelProc2::DumpToneLUT(&table, path.c_str());
        EXPECT_EQ(std::filesystem::exists(path), size == 65'536);
    }
    EXPECT_EQ(std::filesystem::file_size(folder.Path("65536")), 131'072u);
}
