/*
 * Checks how detail is taken out of a picture into a layer and then added back with a strength,
 * for color, for luma and for black and white. Most cases use a single pixel that differs from its
 * neighbours in a 3 x 3 picture, so the mean can be worked out by hand. The applying calls also
 * run in place.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/Earlier/DetailLayers.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

// A pixel in the middle of 3 x 3 others.
auto Lone(double value, double around) {
    return [=](int x, int y, int) { return x == 1 && y == 1 ? value : around; };
}

}  // namespace

TEST(DetailLayers, HoldWhatStandsOutFromNoise) {
    // The mean is (10000 + 8 * 5500) / 9 = 6000.
    const auto image = Paint<FPixelClass48SRGB>(3, 3, Lone(10000, 5500));
    Picture<FPixelClass48SRGB> layer(3, 3);
    CreateColorSharpL(layer, image, 1);
    // 4000 above the mean; a tenth of the value counts.
    EXPECT_EQ(FColorInt(*layer.PixelAt(1, 1)), FColorInt(4000, 4000, 4000));
    // Border pixels lack a full set of neighbours and hold no detail.
    EXPECT_EQ(FColorInt(*layer.PixelAt(0, 1)), FColorInt(0, 0, 0));

    const auto target = Paint<FPixelClass48RGB>(3, 3, Flat{1000});
    ApplyColorSharpL(target, target, layer, 0.5f, IMAGE_SIZE_HI);
    EXPECT_EQ(FColorInt(*target.PixelAt(1, 1)), FColorInt(1500, 1500, 1500));
    // Starts from the 1500 left by the call before, as the target is also the source. A negative
    // strength takes detail away, and the border pixel with an empty layer stays at 1000 through
    // both calls.
    ApplyColorSharpL(target, target, layer, -1, IMAGE_SIZE_LOW);
    EXPECT_EQ(FColorInt(*target.PixelAt(1, 1)), FColorInt(793, 793, 793));
    EXPECT_EQ(FColorInt(*target.PixelAt(0, 1)), FColorInt(1000, 1000, 1000));
}

TEST(DetailLayers, LumaDetailKeepsColors) {
    auto color = [](int, int, int channel) { return channel == 0 ? 2000 : channel == 1 ? 1000 : -50; };
    const auto image = Paint<FPixelClassFlt32RGB>(1, 1, color);
    const auto layer = Paint<FPixelClass16SMono>(1, 1, Flat{1200});
    Picture<FPixelClassFlt32RGB> target(1, 1);
    // Red and green grow by the same factor of 1.1, which keeps the hue, and the negative blue
    // becomes 0.
    FPixelProc2::Sharpen(target, image, layer, 1);
    EXPECT_NEAR(target.begin()->r, 2200, 0.01);
    EXPECT_NEAR(target.begin()->g, 1100, 0.01);
    EXPECT_EQ(target.begin()->b, 0);
    // The layer holds four times the detail, so 1200 stands for 300. At strength -5 red falls to
    // 2000 - 1500 = 500, and green would fall below zero and stops at 0.
    FPixelProc2::ApplySharpLBnW(image, layer, -5);
    EXPECT_EQ(image.begin()->r, 500);
    EXPECT_EQ(image.begin()->g, 0);
}

TEST(DetailLayers, DetailOfBlackAndWhiteIsLimitedByIso) {
    const auto image = Paint<FPixelClassFlt32Mono>(3, 3, Lone(9000, 0));
    Picture<FPixelClassFlt32Mono> detail(3, 3);
    FPixelProc2::SharpenBnW(image, detail);
    // The mean is 1000 and the difference 8000, which is cut to 1500.
    EXPECT_EQ(detail.PixelAt(1, 1)->v, 1500);
    // The limit rises with the ISO value until it meets the general 1500. The layer stores it
    // fourfold, so 500 at ISO 50 is read as 2000.
    for (auto [iso, most] : {std::pair(50, 500), {125, 800}, {160, 1100}, {180, 1300}, {400, 1500}}) {
        Picture<FPixelClass16SMono> layer(3, 3);
        FPixelProc2::SharpenBnW(image, layer, 1, static_cast<float>(iso));
        EXPECT_EQ(layer.PixelAt(1, 1)->v, 4 * most) << iso;
    }
}
