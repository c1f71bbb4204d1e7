/*
 * Checks how colours of highlight pixels are spread over a full picture without crossing its
 * edges, and how red and blue are then raised towards such colours.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelColors.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(HighlightPixelColors, SpreadOverThePicture) {
    // Left and right differ in the picture as in its highlight pixels.
    auto sides = [](int x, int, int) { return x < 64 ? 1000 : 9000; };
    auto image = Paint<FPixelClassFlt32RGB>(128, 64, sides);
    auto samples = [](int dark) {
        return Paint<FPixelClassFlt32RGB>(8, 16, [=](int x, int, int) { return x < dark ? 1100 : 9100; });
    };
    Picture<FPixelClassFlt32RGB> first(128, 64), second(128, 64);
    // Columns 62 and 66 lie close to the edge at 64, where plain interpolation would mix 1100 with
    // 9100. The second call gets samples that turn bright one column sooner, yet with the 1 passed
    // to it the edge must still fall at 64.
    ResizeBilateral2(first, image, samples(4));
    ResizeBilateral(second, image, samples(3), 1, FColorMatrix(0, 0, 0, 0, 1, 0, 0, 0, 0));
    for (int x : {30, 62, 66, 100}) {
        EXPECT_NEAR(first.PixelAt(x, 20)->g, x < 64 ? 1100 : 9100, 1) << x;
        EXPECT_NEAR(second.PixelAt(x, 20)->g, x < 64 ? 1100 : 9100, 1) << x;
    }
    EXPECT_EQ(second.PixelAt(40, 15)->g, 0);
}

// In the first pixel blue takes the full 1998, red goes half way from 1000 to 1998, and green ends
// midway between the new red and blue: (1499 + 1998) / 2 = 1748.5. The second colour is darker
// than the picture, so nothing changes and its blue weight is 0.
TEST(HighlightPixelColors, RedAndBlueRiseTowardsThem) {
    auto image = Paint<FPixelClassFlt32RGB>(2, 1, Flat{1000}), colors = Paint<FPixelClassFlt32RGB>(2, 1, Flat{99});
    *colors.PixelAt(0, 0) = FColorFloat32(1998, 999, 1998);
    Picture<FPixelClassFlt32RGB> weights = Paint<FPixelClassFlt32RGB>(2, 1, Flat{1});
    Picture<FPixelClassFlt32Mono> blueWeights(2, 1);
    HLPsRestoCorr(image, weights, colors, blueWeights);
    EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 0)), FColorFloat32(1499, 1748.5f, 1998));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(1, 0)), FColorFloat32(1000));
    EXPECT_EQ(*blueWeights.PixelAt(0, 0), 1);
    EXPECT_EQ(*blueWeights.PixelAt(1, 0), 0);
}
