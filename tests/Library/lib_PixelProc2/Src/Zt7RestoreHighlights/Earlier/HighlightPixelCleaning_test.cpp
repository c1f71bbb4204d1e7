/*
 * Checks the clean-up steps for highlight pixels: colours unlike their surroundings, clipped
 * values, known defects and outliers. Each test starts from an even grey of 1000 and changes a few
 * pixels, so whatever a step takes from the surroundings is easy to tell. Where a step uses a
 * saturation map, the map decides which pixels it may touch.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelCleaning.h"

#include <gtest/gtest.h>

#include <numeric>

#include "tests/kit/Pictures.h"

using Image = Picture<FPixelClassFlt32RGB>;

static Image Grey() { return Paint<FPixelClassFlt32RGB>(40, 50, Flat{1000}); }
static FColorFloat32 At(const Image& image, int x, int y) { return *image.PixelAt(x, y); }

// The odd colour at (16, 8) turns grey at its own luma: 0.299 * 2000 + 0.587 * 1000 + 0.114 * 3000
// = 1527. The same colour at (18, 8) is left alone.
TEST(HighlightPixelCleaning, ColorsStayWithinThoseAround) {
    auto image = Grey();
    for (int x : {16, 18}) *image.PixelAt(x, 8) = FColorFloat32(2000, 1000, 3000);
    *image.PixelAt(15, 7) = FColorFloat32(2000, 1000, 3000);  // one alike is not enough
    HPColorCheck(image);
    const FColorFloat32 checked = At(image, 16, 8);
    for (float channel : {checked.r, checked.g, checked.b}) EXPECT_NEAR(channel, 1527, 0.5);  // as bright as it was
    EXPECT_EQ(At(image, 18, 8), FColorFloat32(2000, 1000, 3000));
}

TEST(HighlightPixelCleaning, ClippedOnesAreReplaced) {
    // Without a mark in the map the pixel stays. With one it becomes the median of its neighbours,
    // 1000, or their mean, in which the 1800 counts: (7 * 1000 + 1800) / 8 = 1100.
    for (bool median : {true, false})
        for (uint8_t clipped : {0, 4}) {
            auto image = Grey();
            *image.PixelAt(16, 8) = 9000.0f;
            *image.PixelAt(17, 8) = 1800.0f;
            HPSatHLPRemoval(image, Paint<FPixelClass8Mono>(40, 50, Flat{static_cast<double>(clipped)}), median);
            EXPECT_EQ(At(image, 16, 8), FColorFloat32(clipped == 0 ? 9000.0f : median ? 1000.0f : 1100.0f));
        }
}

TEST(HighlightPixelCleaning, DefectsInClippedAreas) {
    const struct {
        const char* what;
        int x, y, mask;
        int listed, repaired;
    } cases[] = {{"in the area", 6, 6, 1, 1, 1},
                 {"in a hole of it", 8, 8, 1, 1, 1},
                 {"outside", 20, 20, 1, 1, 0},
                 {"without neighbours", 6, 6, 0, 0, 0},
                 {"in the second column", 1, 6, 1, 0, 0},
                 {"in the last row", 6, 49, 1, 0, 0}};
    // The area is the left 15 columns, with a single hole at (8, 8). A defect in that hole is
    // still repaired, as the area surrounds it.
    auto saturation =
        Paint<FPixelClass8Mono>(40, 50, [](int x, int y, int) { return x < 15 && (x != 8 || y != 8) ? 3 : 1; });
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<FPixelProc2::FBadPixelZt7> defects = {
            {static_cast<uint16_t>(c.y), static_cast<uint16_t>(c.x), static_cast<uint16_t>(c.mask)}};
        auto image = Grey(), target = Image(40, 50);
        *image.PixelAt(c.x, c.y) = 5000.0f;
        HPBadPixelRemoval(image, target, saturation, defects);
        // The target starts out empty, so a defect that is not repaired, and any pixel far from
        // it, must have been copied over.
        EXPECT_EQ(At(target, c.x, c.y), FColorFloat32(c.repaired ? 1000.0f : 5000.0f));
        EXPECT_EQ(At(target, 30, 30), FColorFloat32(1000));
        Picture<FPixelClass8Mono> map(40, 50);
        CreateBadPixMap(map, defects);
        // Each listed defect is a 1 in the map, so the sum counts them.
        EXPECT_EQ(std::accumulate(map.begin(), map.end(), 0), c.listed);
    }
}

// Green and blue of (16, 22) fall to the second highest value among the other highlight pixels
// around, while red stays. With the whole picture as the area, green sees 7000 and 6000 and
// becomes 6000, and blue sees 2000 and 1500 and becomes 1500. If the 8000 in row 25 counted, green
// would be 7000.
TEST(HighlightPixelCleaning, OutliersComeDownToTheSecondHighest) {
    auto image = Grey();
    *image.PixelAt(16, 22) = 9000.0f;
    *image.PixelAt(16, 26) = FColorFloat32(7000, 7000, 1500);
    *image.PixelAt(16, 14) = FColorFloat32(6000, 6000, 2000);
    *image.PixelAt(16, 25) = 8000.0f;  // no highlight pixel
    for (int top : {0, 15, 24, 25}) {  // where the area begins
        auto target = Image(40, 50);
        // From top = 15 the pixel in row 14 is outside and no longer counts, so both channels fall
        // to 1000. From 24 on, (16, 22) is outside itself and keeps its value.
        const auto saturation = Paint<FPixelClass8Mono>(40, 50, [top](int, int y, int) { return y < top ? 0 : 6; });
        HPOutlierRemoval(image, target, saturation);
        const FColorFloat32 expected[] = {
            {9000, 6000, 1500}, {9000, 1000, 1000}, {9000, 9000, 9000}, {9000, 9000, 9000}};
        EXPECT_EQ(At(target, 16, 22), expected[top == 0 ? 0 : top == 15 ? 1 : 2]) << top;
    }
}
