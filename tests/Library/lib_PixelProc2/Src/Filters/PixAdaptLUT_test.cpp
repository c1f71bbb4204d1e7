/*
 * Checks a table built from points given as values and their indices, then its lookup by rounded
 * position and its dump to a file. Between points the entries run straight, and the last entry
 * takes the value of the last point.
 */
#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"

#include <gmock/gmock.h>

#include <fstream>
#include <limits>

#include "tests/kit/TempFolder.h"

TEST(PixAdaptLUT, RunsStraightBetweenItsPointsAndEndsOnTheLastOne) {
    const double values[] = {0, 0.5, 2, 1};
    // Index 4 appears twice and makes a jump: the later value, 2, is the entry. Entry 7 would be
    // 1.25 on the straight line, but as the last one it is 1.
    const int32_t indices[] = {0, 4, 4, 8};
    PixAdaptLUT lut(values, indices, 4, 8);
    ASSERT_TRUE(lut.IsAvailable());
    const float expected[] = {0, 0.125, 0.25, 0.375, 2, 1.75, 1.5, 1};
    for (int i = 0; i < 8; ++i) EXPECT_EQ(lut.At(static_cast<float>(i)), expected[i]) << i;
}

TEST(PixAdaptLUT, ReadsTheNearestEntry) {
    const double values[] = {0, 16384};
    const int32_t indices[] = {0, 16384};
    PixAdaptLUT lut(values, indices, 2, 16384);
    constexpr float kInfinity = std::numeric_limits<float>::infinity();
    // Halves round up (2.5 gives 3), positions outside end on the first or last entry, and NaN
    // reads the first.
    struct {
        float x, entry;
    } const cases[] = {{-0.4f, 0},      {-7, 0},
                       {2.5f, 3},       {3.5f, 4},
                       {99.4f, 99},     {16383.6f, 16384},
                       {1e9f, 16384},   {kInfinity, 16384},
                       {-kInfinity, 0}, {std::numeric_limits<float>::quiet_NaN(), 0}};
    for (const auto& c : cases) EXPECT_EQ(lut.At(c.x), c.entry) << c.x;
    EXPECT_EQ(lut.At(FColorFloat32(300, 300, 300)), 297);  // 0.33 of the sum, not a third
}

TEST(PixAdaptLUT, DumpsItsEntries) {
    TempFolder folder;
    std::string path = folder.Path("table.bin");
    const double values[] = {1, 3};
    const int32_t indices[] = {0, 4};
    PixAdaptLUT(values, indices, 2, 4).DumpLUT(path.c_str());
    float entries[5] = {};
    std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(entries), sizeof entries);
    // The fifth float keeps its 0 because the file ends after four entries.
    EXPECT_THAT(entries, testing::ElementsAre(1, 1.5, 2, 3, 0));
}
