/*
 * Checks the small helpers around highlight masks on values that can be worked out by hand:
 * comparing colours with levels, growing and shrinking a 3 x 3 mask, mixing two colours and
 * unpacking bits.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightMasks.h"

#include <gmock/gmock.h>

#include "tests/kit/Pictures.h"

namespace {

using testing::ElementsAre;

TEST(HighlightMasks, TellWhichChannelsReachTheirLevels) {
    const FColorFloat32 color(99, 200, 350), level(100, 200, 300);
    EXPECT_EQ(MakeMaskForNorPix(color, level), FColorFloat32(0, 1, 1));
    // Blue is 50 above its level, half of the given range of 100. Green just reaches its level,
    // which gives 0 here but 1 above.
    EXPECT_EQ(MakeMaskForNorPix2(color, level, 100), FColorFloat32(0, 0, 0.5f));

    // Each pixel falls one short of the level in the channel with its own number.
    auto image = Paint<FPixelClassFlt32RGB>(3, 1, [](int x, int, int c) { return 100 * (c + 1) - (x == c); });
    Picture<FPixelClassFlt32RGB> mask(3, 1);
    Picture<FPixelClassFlt32Mono> green(3, 1);
    MakeMaskForBlooming(image, mask, level);
    MakeMaskForBloomingMono(image, green, level);
    EXPECT_EQ(FColorFloat32(*mask.PixelAt(2, 0)), FColorFloat32(1, 1, 0));
    EXPECT_THAT(std::vector<float>(green.begin(), green.end()), ElementsAre(1, 0, 1));

    *mask.PixelAt(1, 0) = 1;
    MakeIMGUsingMask(image, mask);
    // All channels take the 199 of green; a mean would be 199.67.
    EXPECT_EQ(FColorFloat32(*image.PixelAt(1, 0)), FColorFloat32(199));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 0)), FColorFloat32(99, 200, 300));
}

TEST(HighlightMasks, GrowAndShrink) {
    EXPECT_THAT(ImgDilateErode({1, 0, 0, 0, 0, 0, 0, 0, 0}, Morphology::Dilate),
                ElementsAre(1, 1, 0, 1, 1, 0, 0, 0, 0));
    // The zero clears its neighbours, diagonal ones included. The other corners stay, so what lies
    // outside doesn't count as zero.
    EXPECT_THAT(ImgDilateErode({0, 1, 1, 1, 1, 1, 1, 1, 1}, Morphology::Erode), ElementsAre(0, 0, 1, 0, 0, 1, 1, 1, 1));
}

TEST(HighlightMasks, ColoursBetweenTwoOthers) {
    const LinearMatrix a = {{10, 20, 30}, 4}, b = {{50, 20, 10}, 8};
    EXPECT_EQ(LinearInterpo(4, a, b), a.color);
    // 7 is three quarters of the way from 4 to 8, so red is 10 + 0.75 * 40 = 40.
    EXPECT_EQ(LinearInterpo(7, a, b), FColorFloat32(40, 20, 15));
}

TEST(HighlightMasks, BitsBecomePixels) {
    const uint8_t bits[] = {0x80, 0x05};
    uint8_t pixels[16];
    DecodeSaturationMap(bits, pixels);
    // The highest bit comes first, so 0x05 sets pixels 13 and 15.
    EXPECT_THAT(pixels, ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1));
}

}  // namespace
