/*
 * Checks the removal of offsets that shift whole rows, on colour pictures and on blue planes of
 * twice the size. The pictures are a known slope or level with noise and row offsets, so what
 * remains after the correction can be measured. Noise starts anew for each painting, which lets a
 * second painting serve as the picture before the correction.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/RowOffsetCorrection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

using Image = Picture<FPixelClassFlt32RGB>;

constexpr int kCols = 70, kRows = 100;
constexpr int kStrong = 40;  // a row that is far off in green

// A noisy slope whose rows are off in turns, in red and blue in different ones. With `grey` all channels are the same.
Image PaintRows(bool grey) {
    // With grey, the level found for red is kept for green and blue, so Paint has to ask for the
    // channels of a pixel in order, red first.
    Noise noise(-20, 20);
    return Paint<FPixelClassFlt32RGB>(kCols, kRows, [&, level = 0.0](int x, int y, int channel) mutable {
        // Red changes sign with every row, blue with every second one: rows 0 and 1 are 4 too low,
        // rows 2 and 3 too high.
        const double offset = channel == 0   ? (y % 2 ? 4 : -4)
                              : channel == 2 ? (y / 2 % 2 ? 4 : -4)
                              : y == kStrong ? 60
                                             : 0;
        if (channel == 0 || !grey) level = 1000 + 2 * x + 3 * y + noise() + offset;
        return level;
    });
}

// How far the mean of a row is off.
double GetOffset(const Image& image, float FPixelClassFlt32RGB::*channel, int y) {
    // Taking the slope away leaves the noise, which averages out, and the offset.
    double sum = 0;
    for (int x = 0; x < 62; ++x) sum += image.PixelAt(x, y)->*channel - 1000 - 2 * x - 3 * y;
    return sum / 62;
}

TEST(RowOffsetCorrection, TakesOffsetsOfRowsAway) {
    const auto before = PaintRows(false);
    auto image = PaintRows(false);
    bool cancel = false;
    CROffsetCorrection(image, {0, 0, kCols, kRows}, 100, {1, 1, 1}, {}, cancel);
    for (int y = 0; y < 88; ++y) {
        EXPECT_LT(std::fabs(GetOffset(image, &FPixelClassFlt32RGB::r, y)), 1.5) << y;
        EXPECT_LT(std::fabs(GetOffset(image, &FPixelClassFlt32RGB::b, y)), 1.5) << y;
    }
    // An offset of 60 is left in the picture, whereas those of 4 are removed.
    EXPECT_EQ(image.PixelAt(9, kStrong)->g, before.PixelAt(9, kStrong)->g);
    for (int x = 0; x < kCols; ++x)  // where no patch fits
        EXPECT_EQ(FColorFloat32(*image.PixelAt(x, 95)), FColorFloat32(*before.PixelAt(x, 95)));
}

// The report function captures nothing, so it reaches its state through globals, which each case
// has to set anew.
int g_iCancelAt;
std::vector<int> g_aReports;

TEST(RowOffsetCorrection, LeavesPicturesAlone) {
    // 99 is never reported, so those cases run to the end. Progress goes from 10 to 20 in five
    // steps of 2.
    const struct {
        const char* what;
        bool grey;
        FRect area;
        int cancelAt;
        std::vector<int> reports;
    } cases[] = {{"channels that vary together", true, {0, 0, kCols, kRows}, 99, {12, 14, 16, 18, 20}},
                 {"too narrow", false, {0, 0, 30, kRows}, 99, {12, 14, 16, 18, 20}},
                 {"too low", false, {0, 0, kCols, 7}, 99, {12, 14, 16, 18, 20}},
                 {"cancelled", false, {0, 0, kCols, kRows}, 14, {12, 14}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto before = PaintRows(c.grey);
        auto image = PaintRows(c.grey);
        g_iCancelAt = c.cancelAt;
        g_aReports.clear();
        auto report = [](int done) {
            g_aReports.push_back(done);
            return done == g_iCancelAt ? 1 : 0;
        };
        bool cancel = false;
        CROffsetCorrection(image, c.area, 100, {1, 1, 1}, {report, 10, 10}, cancel);
        EXPECT_EQ(cancel, c.cancelAt == 14);
        EXPECT_EQ(g_aReports, c.reports);
        // After a cancellation, too, no pixel may have changed, so a half corrected picture is not
        // allowed.
        for (size_t i = 0; i < image.Count(); ++i)
            ASSERT_EQ(FColorFloat32(image.begin()[i]), FColorFloat32(before.begin()[i]));
    }
}

// Of the blue plane each sample of a 2 x 2 block is corrected by itself.
TEST(RowOffsetCorrection, CorrectsBluePlanesInTiles) {
    // The 3 extra columns do not fill a tile. In the plane they are columns 496 to 501.
    constexpr int kTile = 31, kWidth = 8 * kTile + 3, kHeight = 81;
    const auto chroma = Paint<FPixelClassFlt32RGB>(kWidth, kHeight, Noise(990, 1010));
    auto paint = [](int other) {
        Noise noise(990, 1010, 2);
        return Paint<FPixelClassFlt32Mono>(2 * kWidth, 2 * kHeight, [&](int x, int y, int) {
            // The third term moves a single phase of the 2 x 2 blocks, odd x and even y, below row
            // 30. All else is the same in both planes.
            return noise() + (y / 2 % 2 ? 3 : -3) + (x % 2 == 1 && y % 2 == 0 && y > 30 ? other : 0);
        });
    };
    const auto before = paint(0);
    auto plane = paint(0), other = paint(5);
    DoZt7CROC(chroma, plane);
    DoZt7CROC(chroma, other);
    int changed = 0;
    for (int y = 0; y < 2 * kHeight; ++y)
        for (int x = 0; x < 2 * kWidth; ++x) {
            // 81 / 2 is 40 in integers, so rows from 160 on stay as they were, and so do columns
            // from 16 x 31 = 496 on.
            const bool samePhase = x % 2 == 1 && y % 2 == 0, inTiles = x < 16 * kTile && y < kHeight / 2 * 4;
            const bool differs = *plane.PixelAt(x, y) != *before.PixelAt(x, y);
            ASSERT_TRUE(samePhase || *plane.PixelAt(x, y) == *other.PixelAt(x, y)) << x << " " << y;
            ASSERT_TRUE(inTiles || !differs) << x << " " << y;
            changed += differs;
        }
    // Without this, a correction that does nothing would pass. The bound is a quarter of the
    // plane's samples.
    EXPECT_GT(changed, kWidth * kHeight);
}

}  // namespace
}  // namespace FPixelProc2
