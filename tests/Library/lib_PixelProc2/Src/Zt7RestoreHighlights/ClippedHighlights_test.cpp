/*
 * Compares the rebuilding of clipped highlights with a slow, direct computation. Rebuild supplies
 * the working memory and runs the real code on a picture and its much smaller map of highlight
 * pixels; Mean works out the expected colour from the same inputs, with Unlikeness as its measure
 * of colour. Two further tests cover highlight pixels that are too dark or too bright to be used
 * as they are.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/ClippedHighlights.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClassFlt32RGB>;

// Both pictures may change: the image is rebuilt in place, and highlight pixels can be recoloured.
// The block must stay alive until the call is over.
void Rebuild(Image& image, Image& highlightPixels, const FColorFloat32& gain, const FRect& area) {
    std::vector<uint8_t> block(12 * image.Count() + 128);
    MEM_INFO memory(block.data(), block.size());
    OECVer3(image, highlightPixels, gain, area, memory);
}

// From 11000 to 14000 a highlight darker than the pixel becomes ever more costly. At 14000, one
// that is 100 brighter costs 0.000001 and one that is 100 darker costs 100.
float Unlikeness(float pixel, float highlight) {
    const float ramp = std::clamp((pixel - 11000) / 3000, 0.0f, 1.0f), cost = highlight > pixel ? 1e-10f : 0.01f;
    return (cost * ramp + (1 - ramp) * 0.000001f) * ((highlight - pixel) * (highlight - pixel));
}

// What a pixel turns into at full strength, one highlight pixel after the other.
FColorFloat32 Mean(const Image& image, const Image& highlightPixels, int x, int y) {
    // Only highlight pixels near the place count. For x = 100 and y = 20 these are columns 2 to 9
    // and rows 1 to 8.
    FColorFloat32 sum;
    float weights = 0;
    const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
    for (int i = 0; i < highlightPixels.GetRows(); ++i)
        for (int j = 0; j < highlightPixels.GetCols(); ++j) {
            if (j < (x - 64) / 16 || j >= (x + 64) / 16 || i < (y - 16) / 4 || i >= (y + 16) / 4) continue;
            const FPixelClassFlt32RGB& q = *highlightPixels.PixelAt(j, i);
            // The channel that fits worst decides.
            const float unlike = std::max({Unlikeness(p.r, q.r), Unlikeness(p.g, q.g), Unlikeness(p.b, q.b)});
            const int dx = 16 * j - x, dy = 4 * i - y;
            // Highlight pixel (j, i) stands at (16 j, 4 i) in the picture. The colour term is
            // capped, so even a bad match keeps a tiny weight, and if all match badly the nearest
            // count most.
            const float weight = Exp(-0.0015f * static_cast<float>(dx * dx + dy * dy) + std::max(-25.3284f, -unlike));
            weights += weight;
            sum.r += weight * q.r, sum.g += weight * q.g, sum.b += weight * q.b;
        }
    // The lower bound avoids a division by 0 where no highlight pixel is in reach.
    return sum / FColorFloat32(std::max(weights, 1e-21f));
}

TEST(ClippedHighlights, BecomeTheMeanOfHighlightPixelsThatTheyMayBe) {
    constexpr int kCols = 149, kRows = 43;
    const FColorFloat32 gain = {1.5f, 1, 1.3f};
    const FRect area(3, -2, 900, 40);
    auto image = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(6000, 14000));
    auto before = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(6000, 14000));
    // Brighter than the pixels, so that none of them has to look at its neighbours. Too many for the picture.
    auto highlightPixels = Paint<FPixelClassFlt32RGB>(12, 14, Noise(12000, 28000));
    // A picture of 149 x 43 has room for 149 / 16 = 9 columns and 43 / 4 = 10 rows of highlight
    // pixels; the rest must have no influence.
    auto used = Paint<FPixelClassFlt32RGB>(9, 10, Flat{0});
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 9; ++x) *used.PixelAt(x, y) = *highlightPixels.PixelAt(x, y);
    Rebuild(image, highlightPixels, gain, area);
    for (int y = 0; y < kRows; ++y)
        for (int x = 0; x < kCols; ++x) {
            const FColorFloat32 p = *before.PixelAt(x, y), result = *image.PixelAt(x, y);
            // The strength follows the brightest channel: 12500 gives a half. The area reaches
            // beyond the picture, and is expected to end one pixel before its border.
            const float a = (std::max({p.r, p.g, p.b}) - 11000) / 3000;
            if (a <= 0 || x < 3 || x >= kCols - 1 || y < 1 || y >= 40) {
                ASSERT_EQ(result, p) << x << ", " << y;
                continue;
            }
            const FColorFloat32 mean = Mean(before, used, x, y);
            ASSERT_EQ(result,
                      FColorFloat32(p.r * (1 - a) + mean.r * a, p.g * (1 - a) + mean.g * a, p.b * (1 - a) + mean.b * a))
                << x << ", " << y;
        }
}

// Mean would give about 100 here, as even capped weights lie far above its lower bound. The
// picture must keep its 14000 instead.
TEST(ClippedHighlights, WhereHighlightPixelsMissedTheLightItStays) {
    auto image = Paint<FPixelClassFlt32RGB>(64, 32, Flat{14000});
    auto dark = Paint<FPixelClassFlt32RGB>(3, 7, Flat{100});
    Rebuild(image, dark, {1, 1, 1}, {1, 1, 63, 31});
    for (const FPixelClassFlt32RGB& pixel : image) ASSERT_EQ(FColorFloat32(pixel), FColorFloat32(14000));
}

// With a gain of 2 for red, grey at a red of 25000 means 50000 in green and blue. Half way there
// from 13000 is 31500. At a red of 22000 nothing changes yet.
TEST(ClippedHighlights, HighlightPixelsTooBrightForAColourAreGrey) {
    Image image(64, 32);
    auto bright = Paint<FPixelClassFlt32RGB>(3, 7, [](int x, int, int c) { return (c ? 10000 : 22000) + 3000 * x; });
    Rebuild(image, bright, {2, 1, 1}, {0, 0, 64, 32});
    EXPECT_EQ(FColorFloat32(*bright.PixelAt(0, 0)), FColorFloat32(22000, 10000, 10000));
    EXPECT_EQ(FColorFloat32(*bright.PixelAt(1, 0)), FColorFloat32(25000, 31500, 31500));  // half way
}

}  // namespace
