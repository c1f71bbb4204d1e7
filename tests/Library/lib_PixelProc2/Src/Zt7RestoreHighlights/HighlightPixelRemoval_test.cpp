/*
 * Checks how highlight pixels that stand out from their neighbours are replaced, and which of them
 * are marked as ghosts. Frame holds a chessboard of 900 and 1000 with one pixel at (16, 4) set by
 * each case, and Remove picks the variant with or without a blue plane. The last test covers the
 * variant that looks for a pixel with similar surroundings instead of limiting values to a range.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelRemoval.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/kit/Pictures.h"

namespace {

using FPixelProc2::ColorNoiseModel;
using FPixelProc2::NoiseModel;

// A deviation of 10, whatever the value.
constexpr NoiseModel kNoise = {100, 0, 0};
constexpr ColorNoiseModel kColorNoise = {kNoise, kNoise, kNoise};

// A highlight pixel among neighbours from 900 to 1000.
struct Frame {
    Picture<FPixelClassFlt32RGB> chroma = Paint<FPixelClassFlt32RGB>(20, 9, Surround);
    Picture<FPixelClassFlt32Mono> blue =
        Paint<FPixelClassFlt32Mono>(40, 18, [](int x, int y, int) { return Surround(x / 2, y / 2, 0); });
    Picture<FPixelClass8Mono> saturated{20, 9};
    // Filled with 77 to show that cells without a ghost are really written as 0.
    Picture<FPixelClass8Mono> ghosts = Paint<FPixelClass8Mono>(20, 9, Flat{77});

    // The place (16, 4) has 900 on its four sides and 1000 at its corners, so both limits occur
    // around it.
    static double Surround(int x, int y, int) { return (x + y) % 2 ? 900 : 1000; }

    void Remove(bool lowRes, bool saturatedToMaximum) {
        // Has no working memory to offer, and the removal must manage with that.
        MEM_INFO none;
        if (lowRes)
            Zt7HPRemovalLowRes(chroma, saturated, ghosts, kColorNoise, saturatedToMaximum);
        else
            Zt7HPRemoval(chroma, blue, saturated, ghosts, kColorNoise, kNoise, saturatedToMaximum, none);
    }
};

TEST(HighlightPixelRemoval, KeepsPixelsInTheRangeOfTheirNeighbours) {
    const struct {
        const char* what;
        float r, g, b[4];
        bool saturated, toMaximum;
        FColorFloat32 chroma;
        float blue[4];
        int ghost;
    } cases[] = {
        {"noise stays", 1009, 891, {950, 950, 950, 990}, false, false, {1009, 891, 960}, {950, 950, 950, 990}, 0},
        {"others don't", 1011, 100, {950, 880, 5000, 950}, false, false, {1000, 900, 950}, {950, 900, 1000, 950}, 0},
        {"brighter than all",
         1001,
         1001,
         {1001, 1001, 1001, 1000},
         false,
         false,
         {1001, 1001, 1000.75f},
         {1001, 1001, 1001, 1000},
         1},
        {"in two blue samples only",
         1001,
         1001,
         {1001, 1001, 1000, 1000},
         false,
         false,
         {1001, 1001, 1000.5f},
         {1001, 1001, 1000, 1000},
         0},
        {"clipped: keeps its colour",
         5000,
         5000,
         {950, 5000, 5000, 5000},
         true,
         false,
         {5000, 5000, 4},
         {950, 1000, 1000, 1000},
         1},
        {"clipped: takes the largest",
         950,
         950,
         {950, 950, 950, 950},
         true,
         true,
         {1000, 1000, 1000},
         {1000, 1000, 1000, 1000},
         0},
    };
    // Values may pass the range by the deviation of 10: 1009 and 891 stay, while 1011 becomes 1000
    // and 100 becomes 900. A ghost needs red, green and at least three blue samples above all
    // neighbours, judged by the values before they are limited.
    for (const auto& c : cases) {
        Frame frame;
        *frame.chroma.PixelAt(16, 4) = FColorFloat32(c.r, c.g, 4);
        *frame.saturated.PixelAt(16, 4) = c.saturated;
        for (int k = 0; k < 4; ++k) *frame.blue.PixelAt(32 + k % 2, 8 + k / 2) = c.b[k];
        frame.Remove(false, c.toMaximum);
        // The chroma pixel starts with a blue of 4. Normally the mean of the four blue samples
        // replaces it, as in (950 + 950 + 950 + 990) / 4 = 960, so a 4 that remains shows the
        // pixel was left alone.
        EXPECT_EQ(FColorFloat32(*frame.chroma.PixelAt(16, 4)), c.chroma) << c.what;
        for (int k = 0; k < 4; ++k) EXPECT_EQ(*frame.blue.PixelAt(32 + k % 2, 8 + k / 2), c.blue[k]) << c.what;
        EXPECT_EQ(*frame.ghosts.PixelAt(16, 4), c.ghost) << c.what;
        EXPECT_EQ(*frame.ghosts.PixelAt(15, 4), 0);
        EXPECT_EQ(frame.chroma.PixelAt(15, 4)->r, 900);
    }
}

TEST(HighlightPixelRemoval, WithoutABluePlaneClippedOnesStay) {
    for (bool saturated : {false, true}) {
        Frame frame;
        *frame.chroma.PixelAt(16, 4) = FColorFloat32(5000, 1005, 1002);
        *frame.saturated.PixelAt(16, 4) = saturated;
        frame.Remove(true, false);
        // Only 5000 is out of range, as 1005 and 1002 lie within the deviation. If the pixel is
        // clipped, even the 5000 stays.
        EXPECT_EQ(FColorFloat32(*frame.chroma.PixelAt(16, 4)), FColorFloat32(saturated ? 5000 : 1000, 1005, 1002));
        // All three channels lie above 1000, which makes a ghost unless the pixel is clipped.
        EXPECT_EQ(*frame.ghosts.PixelAt(16, 4), !saturated);
    }
}

TEST(HighlightPixelRemoval, OfAFrameTakesThePixelWithTheSameSurroundings) {
    // Stripes: what fits lies an even number of columns away.
    auto stripes = [](int x, int, int) { return x % 2 ? 900 : 1000; };
    // The pixel in row 8 isn't marked as clipped, the one in row 12 is. At 1500 both are replaced,
    // at 1005 neither, and at 5000 only the clipped one.
    for (float value : {1005, 1500, 5000}) {
        auto chroma = Paint<FPixelClassFlt32RGB>(40, 20, stripes);
        auto blue = Paint<FPixelClassFlt32Mono>(80, 40, [&](int x, int, int) { return 10 * stripes(x / 2, 0, 0); });
        Picture<FPixelClass8Mono> saturated(40, 20);
        *saturated.PixelAt(16, 12) = 1;
        *chroma.PixelAt(16, 8) = *chroma.PixelAt(16, 12) = value;
        *blue.PixelAt(33, 17) = 7;
        Zt7HPRemoval_MXD(chroma, blue, saturated, kColorNoise);
        // What is alike stays. 5000 is too bright for its surroundings, but they clip in the second one.
        EXPECT_EQ(chroma.PixelAt(16, 8)->r, value == 1500 ? 1000 : value);
        // Blue is taken over together with chroma, giving 10 * 1000. The 7 alone, far as it is
        // from its neighbours, doesn't cause a replacement.
        EXPECT_EQ(*blue.PixelAt(33, 17), value == 1500 ? 10000 : 7);
        EXPECT_EQ(chroma.PixelAt(16, 12)->r, value == 1005 ? value : 1000);
    }
}

}  // namespace
