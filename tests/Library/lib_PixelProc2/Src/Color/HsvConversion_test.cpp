/*
 * Checks the conversion between RGB and HSV at the corners of the colour circle, there and back,
 * and then the precision of the mixed channel on random hues.
 */
#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(HsvConversion, KnowsTheCornersOfTheColorCircle) {
    // Hue runs from 0 to 1 in sixths. For 4, 3, 2 it is (3 - 2) / (4 - 2) = 0.5 sixths, the
    // saturation (4 - 2) / 4 = 0.5 and the value 4.
    struct {
        FColorFloat32 rgb, hsv;
    } const cases[] = {
        {{0, 0, 0}, {0, 0, 0}},
        {{7, 7, 7}, {0, 0, 7}},
        {{2, 0, 0}, {0, 1, 2}},
        {{2, 2, 0}, {1 / 6.f, 1, 2}},
        {{0, 2, 0}, {2 / 6.f, 1, 2}},
        {{0, 2, 2}, {3 / 6.f, 1, 2}},
        {{0, 0, 2}, {4 / 6.f, 1, 2}},
        {{2, 0, 2}, {5 / 6.f, 1, 2}},
        {{4, 3, 2}, {0.5f / 6, 0.5f, 4}},
        {{4, 2, 3}, {5.5f / 6, 0.5f, 4}},
        {{2, 1, 1.0000001f}, {0, 0.5f, 2}},
    };
    for (const auto& c : cases) {
        FColorFloat32 hsv = RGB2HSV(c.rgb), rgb = HSV2RGB(hsv);
        EXPECT_FLOAT_EQ(hsv.r, c.hsv.r);
        EXPECT_EQ(hsv.g, c.hsv.g);
        EXPECT_EQ(hsv.b, c.hsv.b);
        EXPECT_NEAR(rgb.r, c.rgb.r, 1e-6);
        EXPECT_NEAR(rgb.g, c.rgb.g, 1e-6);
        EXPECT_NEAR(rgb.b, c.rgb.b, 1e-6);
    }
    EXPECT_EQ(HSV2RGB({1, 0.5f, 4}), FColorFloat32(2, 2, 2));  // behind the circle: only the grey part
}

TEST(HsvConversion, MixesTheSecondColorByTheExactRemainder) {
    Noise noise(-1, 1);
    for (int i = 0; i < 10000; ++i) {
        auto hue = static_cast<float>(noise());
        // The product is taken in float before widening; in double its last bits could differ and
        // the exact comparison would fail.
        double rest = std::fmod(static_cast<double>(hue * 6), 2);
        auto second = static_cast<float>(1 - std::abs(rest - 1));
        FColorFloat32 rgb = HSV2RGB({hue, 1, 1});
        // Which channel holds the mix depends on the sector, so any of them may match.
        ASSERT_TRUE(rgb.r == second || rgb.g == second || rgb.b == second) << hue;
    }
}
