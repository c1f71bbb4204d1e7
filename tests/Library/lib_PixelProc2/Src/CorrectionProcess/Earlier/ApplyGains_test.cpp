/*
 * Checks the spreading of coarse gains over rows and whole pictures, and a curve for single blue
 * pixels on a grid. Float and 16-bit pixels go through the same calls, so that rounding and limits
 * show beside the exact values.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/ApplyGains.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/GainRows.h"
#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

TEST(ApplyGains, RowsGetGainsSpreadOverThem) {
    const FColorFloat32 gains[] = {{1, 2, 1}, {2, 2, -1}, {4, 2, 1}};
    auto row = Paint<FPixelClassFlt32RGB>(10, 1, Flat{10});
    ApplyGains(std::span(row.begin(), row.end()), std::span<const FColorFloat32>(gains), {1, 1, 0.25});
    // Three gains cover ten pixels in two steps of five: red grows by 0.2 per pixel from 1 to 2,
    // then by 0.4 toward 4, which would be reached at pixel 10.
    const float reds[] = {10, 12, 14, 16, 18, 20, 24, 28, 32, 36};
    for (int x = 0; x < 10; ++x) EXPECT_FLOAT_EQ(row.PixelAt(x, 0)->r, reds[x]);
    EXPECT_EQ(row.PixelAt(7, 0)->g, 20);

    auto whole = Paint<FPixelClass48SRGB>(10, 1, Flat{10});
    ApplyGains(std::span(whole.begin(), whole.end()), std::span<const FColorFloat32>(gains), {5000, 1, 0.25});
    // Red would be 10 * 5000 and stops at the 16-bit limit. Halves go up: 2.5 becomes 3 and -2.5
    // becomes -2.
    EXPECT_EQ(FColorInt(*whole.PixelAt(0, 0)), FColorInt(32767, 20, 3));  // 2.5
    EXPECT_EQ(whole.PixelAt(5, 0)->b, -2);                                // -2.5
}

TEST(ApplyGains, PicturesNeedAllTables) {
    const float ones[] = {1, 1}, rising[] = {1, 3, 2, 4};
    const GainTable flat(ones, 2, 1), table(rising, 2, 2);
    for (bool all : {true, false}) {
        auto image = Paint<FPixelClassFlt32RGB>(4, 3, Flat{14});
        auto whole = Paint<FPixelClass48SRGB>(4, 3, Flat{14});
        // The offsets come off first: 14 - 4 = 10, 14 - 14 = 0 and 14 - 15 = -1, the last times
        // 2.5. If one table is missing, none is used, but offsets and factors still apply.
        ApplyGains(image, {4, 14, 15}, &table, &flat, all ? &flat : nullptr, {1, 1, 2.5});
        ApplyGains(whole, {4, 14, 15}, &table, &flat, all ? &flat : nullptr, {1, 1, 2.5});
        for (int y = 0; y < 3; ++y) {
            // In the first row the red gain is (1 + 3) / 2 = 2, in the last (2 + 4) / 2 = 3.
            const float red = all ? 20 + 5 * static_cast<float>(y) : 10;  // half way between the columns of the table
            EXPECT_EQ(FColorFloat32(*image.PixelAt(2, y)), FColorFloat32(red, 0, -2.5f));
            EXPECT_EQ(FColorInt(*whole.PixelAt(2, y)), FColorInt(static_cast<int>(red), 0, -2));
        }
    }
    std::vector<float> line;
    GetInterpolatedSpatialGainHPRow(table, 16, 8, line);
    EXPECT_EQ(line, (std::vector<float>{1.5f, 3.5f}));
}

TEST(ApplyGains, CurvesChangeBlueOfTheGrid) {
    uint16_t blues[] = {50, 51, 52, 53};
    const ChannelCurves lut(nullptr, nullptr, blues, 4);
    SpecialPixInfo grid;
    // One step of 8 and 4 from 2, 1 leads to pixel 10, 5. The plane has two samples per pixel each
    // way, so the same place is 2 * 10 + 1, 2 * 5 + 1 there.
    grid.Set(2, 1, 8, 4, 0, 0);
    // The value, cut to a whole number, is the index into the curve: 1.9 takes entry 1. Indices
    // beyond either end use the nearest entry, and NaN the first.
    const struct { float before, after; } cases[] = {{-3, 50}, {1.9f, 51}, {3, 53}, {9000, 53}, {NAN, 50}};
    for (const auto& c : cases) {
        auto image = Paint<FPixelClassFlt32RGB>(20, 12, Flat{c.before});
        auto plane = Paint<FPixelClassFlt32Mono>(40, 24, Flat{c.before});
        ApplyLUTForBch(image, lut, grid);
        ApplyLUTForBch(plane, lut, grid);
        // Comes after the real calls, so the count of 5 below also proves that an empty grid
        // changes nothing.
        ApplyLUTForBch(image, lut, SpecialPixInfo());  // no grid
        int changed = 0;
        for (const auto& pixel : image) changed += pixel.b == c.after;
        for (float sample : plane) changed += sample == c.after;
        EXPECT_EQ(changed, c.before == c.after ? 20 * 12 + 40 * 24 : 5);
        EXPECT_EQ(image.PixelAt(10, 5)->b, c.after);
        EXPECT_EQ(*plane.PixelAt(21, 11), c.after);
    }
}

}  // namespace
}  // namespace FPixelProc2
