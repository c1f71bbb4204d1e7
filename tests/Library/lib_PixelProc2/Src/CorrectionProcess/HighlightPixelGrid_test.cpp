/*
 * Checks how gains are applied to pixels lying on a regular grid, and how these pixels are copied
 * into small pictures of their own and back. The gain table counts up by 1 per column and 13 per
 * row, so an expected gain can be read off a pixel's place. In the luma plane a grid pixel covers
 * two by two samples.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/HighlightPixelGrid.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// Gains count up along the rows: 1 to 13, 14 to 26 ...
FGainGrid CountingGains() {
    FGainGrid grid(13, 16);
    for (int i = 0; i < 13 * 16; ++i) grid.GetRowPtr(0)[i] = static_cast<float>(i + 1);
    return grid;
}
SpecialPixInfo Grid(uint16_t startX, uint16_t startY, int16_t stepX, uint16_t stepY) {
    SpecialPixInfo grid;
    grid.Set(startX, startY, stepX, stepY, 0, 0);
    return grid;
}

TEST(HighlightPixelGrid, GainsFollowTheGrid) {
    const FGainGrid gains = CountingGains();
    const float two[] = {2};
    auto chroma = Paint<FPixelClassFlt32RGB>(200, 150, Flat{8});
    auto blue = Paint<FPixelClassFlt32Mono>(400, 300, Flat{8});
    // The empty grid comes second and has to leave the picture alone; otherwise the gains would be
    // applied twice.
    for (const SpecialPixInfo& grid : {Grid(1, 2, 4, 4), Grid(0, 0, 0, 0)}) {  // the second one is none
        ApplySpatialGainHPChroma(chroma, grid, gains, {two, 1, 1}, gains);
        ApplySpatialGainHPLuma(blue, grid, gains, {two, 1, 1}, gains, {two, 1, 1});
    }

    int changed = 0;
    for (const auto& pixel : chroma) changed += pixel.g != 8;
    // Columns 1, 5 ... 197 are 50 and rows 2, 6 ... 146 are 37. Green has the constant gain 2, so
    // each grid pixel shows up in the count.
    EXPECT_EQ(changed, 50 * 37);
    EXPECT_EQ(*blue.PixelAt(1, 0), 8);
    // A table column spans 16 grid pixels and a table row 32. At (15, 16) chroma gets 1 + 13 / 2 +
    // 15 / 16, while luma blends between rows but not between columns: 1 + 6.5.
    struct {
        int i, j;  // in the grid
        float chroma, luma;
    } cases[] = {{0, 0, 1, 1}, {8, 0, 1.5f, 1}, {16, 0, 2, 2}, {15, 16, 1 + 6.5f + 15 / 16.0f, 7.5f}, {0, 32, 14, 14}};
    for (const auto& c : cases) {
        const int x = 1 + 4 * c.i, y = 2 + 4 * c.j;
        EXPECT_EQ(FColorFloat32(*chroma.PixelAt(x, y)), FColorFloat32(8 * c.chroma, 16, 8 * c.chroma)) << c.i;
        EXPECT_EQ(*blue.PixelAt(2 * x, 2 * y), 8 * c.luma) << c.i;
        // The right-hand samples take the constant gain 2, the left-hand ones the gain from the
        // table.
        EXPECT_EQ(*blue.PixelAt(2 * x + 1, 2 * y), 16);
        EXPECT_EQ(*blue.PixelAt(2 * x, 2 * y + 1), 8 * c.luma);
        EXPECT_EQ(*blue.PixelAt(2 * x + 1, 2 * y + 1), 16);
    }
}

// No more than the sensor has, and no more than the picture has.
TEST(HighlightPixelGrid, DensePicturesStopWhereTheyEnd) {
    const FGainGrid gains = CountingGains();
    for (FSize size : {FSize(190, 480), FSize(169, 452)}) {
        auto pixels = Paint<FPixelClassFlt32RGB>(size.GetCols(), size.GetRows(), Flat{1});
        ApplySpatialGainHPChroma2(pixels, Grid(0, 0, 16, 4), gains, gains, gains);
        const int cols = std::min(184, size.GetCols()), rows = std::min(472, size.GetRows());
        for (int y = 0; y < size.GetRows(); ++y)
            for (int x = 0; x < size.GetCols(); ++x) {
                // Here the picture holds nothing but grid pixels, side by side, so x and y count
                // in the grid: (16, 32) gets 1 + 1 + 13.
                const float gain = x < cols && y < rows ? 1 + x / 16.0f + 13 * (y / 32.0f) : 1;
                ASSERT_NEAR(pixels.PixelAt(x, y)->r, gain, 1e-4) << x << " " << y;
            }
    }
}

TEST(HighlightPixelGrid, PixelsGoOutAndBack) {
    const SpecialPixInfo grid = Grid(1, 2, 4, 3);
    auto chroma = Paint<FPixelClassFlt32RGB>(21, 14, Ramp{0, 1, 100, 10000});
    auto pixels = Paint<FPixelClassFlt32RGB>(3, 9, Flat{-1});
    ExtractHPFromChroma(pixels, chroma, grid);
    EXPECT_EQ(FColorFloat32(*pixels.PixelAt(2, 3)), FColorFloat32(1109, 11109, 21109));
    // Row 4 would come from row 2 + 4 * 3 = 14, just below the picture, so the target keeps its
    // -1.
    EXPECT_EQ(pixels.PixelAt(2, 4)->r, -1);
    pixels.PixelAt(2, 3)->r = pixels.PixelAt(2, 3)->b = 5;
    RearrangeHPToBch(chroma, pixels, grid);
    // Only blue goes back: red was set to 5 as well but stays 1109.
    EXPECT_EQ(FColorFloat32(*chroma.PixelAt(9, 11)), FColorFloat32(1109, 11109, 5));

    auto plane = Paint<FPixelClassFlt32Mono>(42, 40, Ramp{0, 1, 100});
    auto part = [] { return Paint<FPixelClassFlt32Mono>(2, 5, Flat{-1}); };
    auto a = part(), b = part(), c = part(), d = part();
    HighlightPixelPlanes planes = {a, b, c, d};
    ExtractHPFromLuma(planes, plane, grid);
    EXPECT_EQ(*a.PixelAt(1, 2), 3210);  // column 2 + 8, row 2 * (4 + 2 * 6)
    EXPECT_EQ(*d.PixelAt(1, 2), 3311);
    *d.PixelAt(1, 2) = 5;
    RearrangeHPToBch(plane, planes, grid);
    EXPECT_EQ(*plane.PixelAt(11, 33), 5);
    // Its neighbour belongs to another plane, which still holds the old value.
    EXPECT_EQ(*plane.PixelAt(10, 33), 3310);
}

}  // namespace
}  // namespace FPixelProc2
