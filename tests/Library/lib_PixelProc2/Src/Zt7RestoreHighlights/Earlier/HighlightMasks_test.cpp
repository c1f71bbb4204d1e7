/*
 * Checks the small helpers behind the highlight masks one at a time: masks of channels that reach
 * their levels, the greying that uses them, maps of clipped and dark pixels, and operations on
 * tiles of 3 x 3. Inputs are tiny and chosen so that values lie exactly at a limit or just beside
 * it.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightMasks.h"

#include <gmock/gmock.h>

#include "tests/kit/Pictures.h"

namespace {

using testing::ElementsAre;

// A channel equal to its level already counts. The softer mask starts from 0 there and grows over
// the given range: (350 - 300) / 100 = 0.5.
TEST(HighlightMasks, TellWhichChannelsReachTheirLevels) {
    const FColorFloat32 color(99, 200, 350), level(100, 200, 300);
    EXPECT_EQ(MakeMaskForNorPix(color, level), FColorFloat32(0, 1, 1));
    EXPECT_EQ(MakeMaskForNorPixInt16(color, level), (FColorUInt16{0, 1, 1}));
    EXPECT_EQ(MakeMaskForNorPixMono(99, 100), 0);
    EXPECT_EQ(MakeMaskForNorPixMono(100, 100), 1);
    EXPECT_EQ(MakeMaskForNorPix2(color, level, 100), FColorFloat32(0, 0, 0.5f));

    // Pixel x has its channel x one below the level and the other two exactly on it.
    auto image = Paint<FPixelClassFlt32RGB>(3, 1, [](int x, int, int c) { return 100 * (c + 1) - (x == c); });
    Picture<FPixelClassFlt32RGB> mask(3, 1);
    Picture<FPixelClassFlt32Mono> green(3, 1);
    MakeMaskForBlooming(image, mask, level);
    MakeMaskForBloomingMono(image, green, level);
    EXPECT_EQ(FColorFloat32(*mask.PixelAt(2, 0)), FColorFloat32(1, 1, 0));
    EXPECT_THAT(std::vector<float>(green.begin(), green.end()), ElementsAre(1, 0, 1));

    *mask.PixelAt(1, 0) = 1;
    // Only the pixel whose mask is set in all channels turns grey. The first one, with a mask of
    // (0, 1, 1), keeps its colour.
    MakeIMGUsingMask(image, mask);
    EXPECT_EQ(FColorFloat32(*image.PixelAt(1, 0)), FColorFloat32(199));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 0)), FColorFloat32(99, 200, 300));
}

TEST(HighlightMasks, OfIntegersGreyWhatClips) {
    // Pixel 0 clips in red only and keeps its colour, pixel 1 clips in red and green and turns
    // grey, pixel 2 clips everywhere.
    auto image = Paint<FPixelClassFlt32RGB>(3, 1, [](int x, int, int c) { return c <= x ? 300 : 90; });
    Picture<FPixelClass48RGB> mask(3, 1);
    MakeMaskForBlooming(image, mask, {100, 250, 200});
    EXPECT_EQ(FColorInt(*mask.PixelAt(0, 0)), FColorInt(1, 0, 0));
    EXPECT_EQ(FColorInt(*mask.PixelAt(2, 0)), FColorInt(1, 1, 1));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 0)), FColorFloat32(300, 90, 90));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(1, 0)), FColorFloat32(200));
}

template <class Mask, class Map>
void ExpectSatMap() {
    // The pixels are 100, 200 and 300 in each channel, so blue becomes 50.3, 100.6 and 150.9. Cut
    // off to 100, the second one is below the limit of 100.5 and counts as dark; uncut it would
    // not.
    const auto image = Paint<FPixelClassFlt32RGB>(3, 1, Ramp{100, 100});
    const auto clips = Paint<Mask>(3, 1, [](int x, int, int c) { return x == 1 && c == 2; });
    Picture<Map> anyClips(3, 1), dark(3, 1);
    // Blue is half as bright, and cut off to whole numbers.
    MakeSatMapMin(image, clips, anyClips, dark, 100.5f, FColorMatrix(FColorFloat(1, 1, 0.503)));
    EXPECT_THAT(std::vector<float>(anyClips.begin(), anyClips.end()), ElementsAre(0, 1, 0));
    EXPECT_THAT(std::vector<float>(dark.begin(), dark.end()), ElementsAre(1, 1, 0));
}
TEST(HighlightMasks, TellWhatClipsAndWhatIsDark) {
    ExpectSatMap<FPixelClassFlt32RGB, FPixelClassFlt32Mono>();
    ExpectSatMap<FPixelClass48RGB, FPixelClass16Mono>();
}

// Tiles are stored row by row. The corner spreads to the side, down and diagonally to the centre,
// and a missing corner eats away the same four places.
TEST(HighlightMasks, GrowAndShrink) {
    const MaskTile<float> corner = {1, 0, 0, 0, 0, 0, 0, 0, 0};
    const MaskTile<uint16_t> others = {0, 1, 1, 1, 1, 1, 1, 1, 1};
    EXPECT_THAT(ImgDilateErode(corner, Morphology::Dilate), ElementsAre(1, 1, 0, 1, 1, 0, 0, 0, 0));
    EXPECT_THAT(ImgDilateErode(others, Morphology::Erode), ElementsAre(0, 0, 1, 0, 0, 1, 1, 1, 1));
}

// Finding the median leaves the array sorted, which is why it is filled again before the maximum
// is taken.
TEST(HighlightMasks, OrderNineValues) {
    std::array<float, 9> values = {5, -1, 9, 3, 3, 8, 7, 0, 6};
    EXPECT_EQ(Median3by3(values), 5);
    EXPECT_THAT(values, ElementsAre(-1, 0, 3, 3, 5, 6, 7, 8, 9));
    EXPECT_EQ(Max3by3(values = {5, -1, 9, 3, 3, 8, 7, 0, 6}), 9);
}

// Position 7 is three quarters of the way from 4 to 8, so red is 10 + 0.75 * 40 = 40.
TEST(HighlightMasks, ColoursBetweenTwoOthers) {
    const LinearMatrix a = {{10, 20, 30}, 4}, b = {{50, 20, 10}, 8};
    EXPECT_EQ(LinearInterpo(4, a, b), a.color);
    EXPECT_EQ(LinearInterpo(7, a, b), FColorFloat32(40, 20, 15));
}

// LongSwap reverses the order of the four bytes. In the map the highest bit of a byte is the
// leftmost pixel, so 0x05 sets the sixth and the eighth of its pixels.
TEST(HighlightMasks, BitsBecomePixels) {
    EXPECT_EQ(LongSwap(0x80000001), 0x01000080u);
    const uint8_t bits[] = {0x80, 0x05};
    uint8_t pixels[16];
    DecodeSaturationMap(bits, pixels);
    EXPECT_THAT(pixels, ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1));
}

}  // namespace
