/*
 * Checks the mean and the row offsets that EstimateRowOffsets gets from the dark columns at the
 * two sides of a picture. Estimate paints a picture from a rule for its dark values, runs the
 * estimation and returns one offset per row, with the mean in a reference argument. The tests vary
 * which side is usable, how the rows differ and which arguments are turned down.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowOffsets.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

constexpr int kRows = 40;
constexpr ColumnWindow kLeft = {1, 5}, kRight = {10, 14};

// What is estimated for rows whose dark columns are `left` and `right`. Next to no smoothing.
std::vector<FColorFloat> Estimate(const std::function<FColorInt(int x, int y)>& dark, FColorFloat& mean,
                                  const FDriftCorrection& drift = {}, bool common = false,
                                  const FRect& active = {0, 0, 16, kRows}) {
    Picture<FPixelClass48SRGB> image(16, kRows);
    for (int y = 0; y < kRows; ++y)
        for (int x = 0; x < 16; ++x) {
            const FColorInt c = dark(x, y);
            *image.PixelAt(x, y) = {static_cast<int16_t>(c.r), static_cast<int16_t>(c.g), static_cast<int16_t>(c.b)};
        }
    std::vector<FColorFloat> offsets(kRows);
    // The scale is 2, so what comes back is twice the painted level. A time constant of 0.01 keeps
    // a row from taking on much of its neighbours.
    mean = EstimateRowOffsets(offsets, image, kLeft, kRight, {}, drift, 2, 0.01, active, common);
    return offsets;
}

TEST(RowOffsets, ChoosesDarkWindows) {
    const struct {
        const char* what;
        int left, right;
        double mean;
    } cases[] = {{"both", 10, 30, 25}, {"right", 120, 10, 10}, {"left", 10, 100, 10}, {"none", 120, 130, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        FColorFloat mean;
        auto offsets = Estimate(
            [&](int x, int y) {
                if (x == 3 || x == 12) return FColorInt(y % 2 ? 9000 : -9000);  // one speck a row doesn't count
                return FColorInt(x < 8 ? c.left : c.right);
            },
            mean);
        EXPECT_NEAR(mean.g, 2 * c.mean, 1e-9);
        // Offsets are relative to the mean, so rows that are all alike get zero whatever their
        // level.
        for (const FColorFloat& offset : offsets) EXPECT_NEAR(offset.r, 0, 1e-9);
    }
}

TEST(RowOffsets, FollowsTheRows) {
    const FDriftCorrection drift = {{FColorFloat(8), FColorFloat(1)}, {FColorFloat(8), FColorFloat(1)}};
    auto stripes = [](int x, int y) {
        const int drifted = x < 8 ? -3 : 5, stripe = y == 7 ? 60 : y >= 20 ? 40 : 0;  // the seventh row stands alone
        return FColorInt(drifted + stripe, drifted, drifted + stripe / 2);
    };
    FColorFloat mean;
    auto offsets = Estimate(stripes, mean, drift);
    // Twenty of 40 rows carry a stripe of 40: 20 on average, 40 after scaling. The 60 of row 7
    // must not count.
    EXPECT_NEAR(mean.r, 40, 1e-9);
    for (int y = 0; y < kRows; ++y) EXPECT_NEAR(offsets[y].r, y < 20 ? -40 : 40, 1e-9) << y;

    offsets = Estimate(stripes, mean, drift, true);
    // Blue has half the stripe, so its mean is 20 and its rows lie at 0 - 20 and 40 - 20.
    for (int y = 0; y < kRows; ++y) EXPECT_NEAR(offsets[y].b, y < 20 ? -20 : 20, 1e-9) << y;

    // Rows 12 to 23 stand for those above, 8 to 23 for those below: 16 are bright.
    Estimate(stripes, mean, drift, false, {0, 12, 16, 24});
    EXPECT_NEAR(mean.r, 2 * 40 * 16 / kRows, 1e-9);
}

TEST(RowOffsets, RefusesWhatDoesNotFit) {
    auto image = Paint<FPixelClass48SRGB>(16, kRows, Flat{10});
    // The last three areas have too few rows to stand in for those outside: 15 above but 9 inside,
    // 21 above but 19 inside, 21 below but 19 down to the bottom edge.
    const struct {
        ColumnWindow left;
        double scale, timeConstant;
        FRect active;
        bool accepted;
    } cases[] = {{{1, 4}, 1, 5, {0, 0, 16, 40}, true},   {{1, 3}, 1, 5, {0, 0, 16, 40}, false},
                 {{0, 4}, 1, 5, {0, 0, 16, 40}, false},  {{1, 16}, 1, 5, {0, 0, 16, 40}, false},
                 {{1, 4}, 0, 5, {0, 0, 16, 40}, false},  {{1, 4}, 1, 0, {0, 0, 16, 40}, false},
                 {{1, 4}, 1, 5, {0, 15, 16, 24}, false}, {{1, 4}, 1, 5, {0, 21, 16, 40}, false},
                 {{1, 4}, 1, 5, {0, 0, 16, 19}, false}};
    for (const auto& c : cases) {
        // Starting from 7 shows that a refusal clears the offsets instead of leaving them alone.
        std::vector<FColorFloat> offsets(kRows, FColorFloat(7));
        const FColorFloat mean =
            EstimateRowOffsets(offsets, image, c.left, kRight, {}, {}, c.scale, c.timeConstant, c.active, false);
        EXPECT_NEAR(mean.r, c.accepted ? 10 : 0, 1e-9);
        EXPECT_EQ(offsets[20] == FColorFloat(), !c.accepted);
    }
}

}  // namespace
}  // namespace FPixelProc2
