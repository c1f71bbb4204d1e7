#include "Library/lib_PixelProc2/Src/Parameters/GrayBalanceGains.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

TEST(GrayBalanceGains, KeepTheBrightness) {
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

}  // namespace
