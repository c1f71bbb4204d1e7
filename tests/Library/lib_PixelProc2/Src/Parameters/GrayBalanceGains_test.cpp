/*
 * Tests the scaling of gray balance gains by one common factor, so that the weighted brightness of
 * the picture stays as it was. The mean colour is either measured in the picture or handed in by
 * the caller.
 */
#include "Library/lib_PixelProc2/Src/Parameters/GrayBalanceGains.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

TEST(GrayBalanceGains, KeepTheBrightness) {
    // Red weighs 0.3 in the brightness, so a gain of 2 on grey raises it to 2 * 0.3 + 0.7 = 1.3,
    // and all gains are divided by that. Black has no brightness to keep, and its gains stay.
    const struct {
        const char* what;
        double value;
        FColorFloat32 gains, balanced;
    } cases[] = {{"grey", 60000, {2, 1, 1}, {2 / 1.3f, 1 / 1.3f, 1 / 1.3f}},
                 {"neutral", 500, {1, 1, 1}, {1, 1, 1}},
                 {"black", 0, {2, 1, 1}, {2, 1, 1}}};
    for (const auto& [what, value, gains, balanced] : cases) {
        FColorFloat32 result = gains;
        AdjustGrayBalanceGainsStage4QD(Paint<FPixelClass48RGB>(301, 203, Flat{value}), result);
        EXPECT_FLOAT_EQ(result.r, balanced.r) << what;
        EXPECT_FLOAT_EQ(result.b, balanced.b) << what;
    }
    // Red and green of 100, blue of 40: 85 + 6 before, 170 + 6 after.
    FColorFloat32 result = {2, 2, 1};
    AdjustGrayBalanceGainsStage4QD(
        Paint<FPixelClass48SRGB>(5, 3, [](int, int, int channel) { return channel == 2 ? 40.0 : 100.0; }), result);
    EXPECT_FLOAT_EQ(result.b, 91 / 176.f);
}

TEST(GrayBalanceGains, KeepTheMeanThatTheyMeasure) {
    const auto image = Paint<FPixelClass48SRGB>(9, 9, [](int x, int, int) { return x < 3 ? 100.0 : -9; });
    const FRect area(0, 2, 3, 7);
    FColorFloat mean, gains(2, 1, 1);
    AdjustGrayBalanceGains(image, area, false, mean, gains);
    // Exactly 100 means that none of the -9 from column 3 on was measured.
    EXPECT_EQ(mean, FColorFloat(100));
    EXPECT_DOUBLE_EQ(gains.r, 2 / 1.3);
    EXPECT_DOUBLE_EQ(gains.b, 1 / 1.3);

    // A mean that is already set is used instead of the picture: the grey area would give a blue
    // gain of 0.5, not 91 / 176.
    mean = FColorFloat(100, 100, 40);
    gains = FColorFloat(2, 2, 1);
    AdjustGrayBalanceGains(image, area, false, mean, gains);
    EXPECT_DOUBLE_EQ(gains.b, 91.0 / 176);
    mean = {};
    AdjustGrayBalanceGains(image, {}, false, mean, gains);  // nothing to measure
    EXPECT_DOUBLE_EQ(gains.b, 91.0 / 176);
}

}  // namespace
