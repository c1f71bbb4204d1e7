/*
 * Tests the restoring of clipped highlights, from its smallest helpers up to a whole image. Single
 * colours go through conversion, clamping, sorting and neutralizing; then a pixel is rebuilt from
 * weighted estimates of its colour; at last flat images with two clipped pixels show which of them
 * is corrected. The tests share no state.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Zt7RestoreHighlights.h"

#include <gtest/gtest.h>

#include <numeric>

#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/SingleColors.h"
#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

TEST(Zt7RestoreHighlights, ToolsForSingleColors) {
    const float swap[] = {0, 0, 1, 0, 1, 0, 1, 0, 0};
    EXPECT_EQ(ConvertColorSpace({1, 2, 3}, swap), FColorFloat32(3, 2, 1));
    EXPECT_EQ(DetectMinValue({4, 2, 3}), 2);
    EXPECT_EQ(ClippingData(FColorFloat32(5, -3, 40000), 0, 32767), FColorFloat32(5, 0, 32767));
    // Where the lower bound lies above the upper one, the lower bound wins in every channel.
    EXPECT_EQ(ClippingData(FColorFloat32(5, -3, 40000), 10, 5), FColorFloat32(10));
    EXPECT_EQ(ClippingData(FColorFloat32(5, -3, 1), 2.5f), FColorFloat32(5, 2.5f, 2.5f));
    for (const FColorInt& order : {FColorInt(1, 2, 3), FColorInt(2, 3, 1), FColorInt(3, 1, 2), FColorInt(3, 2, 1)}) {
        FColorInt up = order, down = order;
        SortRGBAscend(up);
        SortRGBDescend(down);
        EXPECT_EQ(up, FColorInt(1, 2, 3));
        EXPECT_EQ(down, FColorInt(3, 2, 1));
    }
    FColorFloat32 pixel(100, 300, 200);
    NeutralizeFailingPixel(pixel, 0, {2, 1, 1.5f});
    EXPECT_EQ(pixel, FColorFloat32(100, 300, 200));
    // Balanced by the gains the pixel is 200, 300, 300. Each channel becomes the smallest of these
    // divided by its own gain: 200 / 2, 200 / 1 and 200 / 1.5.
    NeutralizeFailingPixel(pixel, 1, {2, 1, 1.5f});
    EXPECT_EQ(pixel, FColorFloat32(100, 200, 200 / 1.5f));
}

// From estimates of the pixel's own colour it is rebuilt as it was.
TEST(Zt7RestoreHighlights, EstimatesClippedChannels) {
    const FColorFloat32 whole(30, 60, 90);
    // Stops before All, so there is an unclipped channel left to scale the estimates by.
    for (int clipped = 1; clipped < Clipped::All; ++clipped) {
        HighlightEstimates estimates;
        // The estimates differ in brightness, from half the pixel upwards, but share its ratios
        // between channels, and only those can give back 30, 60 and 90.
        for (size_t i = 0; i < estimates.size(); ++i)
            estimates[i] = {whole * (0.5 + 0.25 * static_cast<double>(i)), i == 3 ? 0.0f : 1.0f};
        FColorFloat32 pixel = whole;
        if (clipped & Clipped::Red) pixel.r = 1;
        if (clipped & Clipped::Green) pixel.g = 1;
        if (clipped & Clipped::Blue) pixel.b = 1;
        FColorFloat32 kept = pixel;
        CorrectSaturatedPixel(pixel, clipped, estimates, 0);
        EXPECT_NEAR(pixel.r, 30, 1e-4);
        EXPECT_NEAR(pixel.g, 60, 1e-4);
        EXPECT_NEAR(pixel.b, 90, 1e-4);
        // A weight has to exceed the limit: here the weights of 1 don't count against a limit of
        // 1.
        CorrectSaturatedPixel(kept, clipped, estimates, 1);
        EXPECT_NE(kept, pixel) << "without a weight that counts";
    }
    HighlightEstimates estimates;
    estimates.fill({{0, 2, -4}, 0.5f});
    FColorFloat32 pixel;
    CorrectSaturatedPixel(pixel, Clipped::All, estimates, 1);
    // With every channel clipped each one becomes the reciprocal of its estimate, 1 / 2 and 1 /
    // -4. The estimate of 0 gives 10 instead of a division by zero.
    EXPECT_EQ(pixel, FColorFloat32(10, 0.5f, -0.25f));
    EXPECT_EQ(CalcHconfidence({0.1f, 2, 0}, estimates), 0);
    EXPECT_EQ(CalcHconfidence({0.1f, 2, 9}, estimates), 1);
}

TEST(Zt7RestoreHighlights, WorksAroundClippedPixels) {
    SpecialPixInfo grid;
    grid.Set(0, 2, 16, 4, 0, 0);
    for (auto& [size, pixels] : {std::pair(43, grid), {60, grid}, {60, SpecialPixInfo()}}) {
        auto image = Paint<FPixelClassFlt32RGB>(size, size, Flat{5000});
        Picture<FPixelClass8Mono> saturated(size, size);
        for (int x : {3, 25}) image.PixelAt(x, 25)->r = 15000;
        Zt7RestoreHighlights(image, saturated, {2, 1, 1}, pixels);
        EXPECT_EQ(std::accumulate(saturated.begin(), saturated.end(), 0), 2);
        EXPECT_EQ(image.PixelAt(3, 25)->r, 15000);
        // Both pixels are flagged, but one too near the border keeps its value. Column 25 has 17
        // columns to its right in an image of 43, which is too few, and 34 in one of 60.
        EXPECT_EQ(image.PixelAt(25, 25)->r == 15000, size == 43);
        for (const auto& pixel : image) EXPECT_TRUE(std::isfinite(pixel.b));
    }
}

}  // namespace
}  // namespace FPixelProc2
