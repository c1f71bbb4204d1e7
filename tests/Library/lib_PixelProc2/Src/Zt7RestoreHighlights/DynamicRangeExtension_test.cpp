#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/DynamicRangeExtension.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

const FColorFloat32 kClip = {10000, 10000, 10000};

TEST(DynamicRangeExtension, EstimatesAChannelNearItsLimitFromTheOthers) {
    // Too few bright areas to learn from: the camera's usual relations hold.
    const struct {
        FColorFloat32 from, to;
        int mark;
    } cases[] = {
        {{9400, 9300, 5000}, {9400, 9300, 5000}, 0},
        {{9700, 5000, 4000}, {9016.56f, 5379.48f, 4303.58f}, 1},
        {{12000, 5000, 4000}, {8727.55f, 6817.02f, 5453.61f}, 1},
        {{6000, 10500, 7000}, {7210.76f, 7875.69f, 8412.55f}, 2},
        {{5000, 6000, 11000}, {6212.62f, 7455.15f, 8331.02f}, 4},
        {{0, 24000, 0}, {0, 24000, 0}, 0},  // nothing to estimate from
        {{22000, 500, -3}, {22000, 500, -3}, 0},
        {{12000, 11000, 500}, {10000, 10000, 10000}, 0},
        {{12000, 11000, 10500}, {12000, 11000, 10500}, 0},
    };
    for (const auto& c : cases) {
        Picture<FPixelClassFlt32RGB> image(19, 17);
        *image.PixelAt(18, 16) = c.from;
        auto map = Paint<FPixelClass8Mono>(19, 17, Flat{99});
        DynamicRangeExtensionWithSelfDeterminedLUT(image, kClip, {-9, -9, 99, 99}, &map);
        const FPixelClassFlt32RGB& pixel = *image.PixelAt(18, 16);
        EXPECT_NEAR(pixel.r, c.to.r, 0.1) << c.from.r;
        EXPECT_NEAR(pixel.g, c.to.g, 0.1) << c.from.r;
        EXPECT_NEAR(pixel.b, c.to.b, 0.1) << c.from.r;
        EXPECT_EQ(*map.PixelAt(18, 16), c.mark) << c.from.r;
        EXPECT_EQ(*map.PixelAt(0, 0), 0);
    }
}

// Bright blocks of many colours, on which red / blue = 3 x green / blue - 2.
Picture<FPixelClassFlt32RGB> Teach() {
    return Paint<FPixelClassFlt32RGB>(12 * 16, 12 * 16, [](int x, int y, int c) {
        const double green = 0.8 + (x / 16 + y / 16 * 12) * 0.4 / 143;
        return 5500 * (c == 0 ? 3 * green - 2 : c == 1 ? green : 1);
    });
}

TEST(DynamicRangeExtension, LearnsHowColoursRelate) {
    for (bool inside : {true, false}) {
        auto image = Teach();
        *image.PixelAt(0, 0) = FColorFloat32(12000, 8000, 7000);
        // Outside the area nothing is learnt.
        DynamicRangeExtensionWithSelfDeterminedLUT(image, kClip, inside ? FRect(0, 0, 192, 192) : FRect(0, 0, 64, 192),
                                                   nullptr);
        const FPixelClassFlt32RGB& pixel = *image.PixelAt(0, 0);
        EXPECT_NEAR(pixel.r / pixel.b, inside ? 3 * 8000 / 7000.0 - 2 : 2.4285 * 8000 / 7000 - 1.4353, 0.005);
    }
}

TEST(DynamicRangeExtension, TheColourOfTheSurroundingsDecidesOnWhichSideOfGreyItIs) {
    // The block in the middle clips, so it takes its colour, with more green than blue, from those around it.
    auto image = Paint<FPixelClassFlt32RGB>(48, 48, [](int, int, int c) {
        return c == 0 ? 7000 : c == 1 ? 6000 : 5000;
    });
    for (int y = 16; y < 32; ++y)
        for (int x = 16; x < 32; ++x) *image.PixelAt(x, y) = FColorFloat32(3500, 3000, 2500);
    // By the usual relation red would be below blue.
    *image.PixelAt(20, 20) = FColorFloat32(12000, 6000, 6200);
    DynamicRangeExtensionWithSelfDeterminedLUT(image, kClip, {0, 0, 48, 48}, nullptr);
    const FPixelClassFlt32RGB& pixel = *image.PixelAt(20, 20);
    EXPECT_NEAR(pixel.r / pixel.b, 1.4, 0.01);
}

}  // namespace
