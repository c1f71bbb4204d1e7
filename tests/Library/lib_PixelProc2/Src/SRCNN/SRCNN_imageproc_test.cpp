/*
 * Checks the helpers around the networks: color conversion, smoothing of edges, bicubic weights
 * and the growing and shrinking of masks. The conversion, the smoothing and the mask steps change
 * their argument in place, so the tests keep or paint a second copy where they need the old state.
 */
#include "Library/lib_PixelProc2/Src/SRCNN/SRCNN_imageproc.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

size_t CountChanged(const Image& a, const Image& b) {
    size_t count = 0;
    // Comparing red is enough, as the painted pictures are gray.
    for (size_t i = 0; i < a.Count(); ++i) count += a.begin()[i].r != b.begin()[i].r;
    return count;
}

}  // namespace

TEST(SRCNNImageProc, ColorsComeBackFromLumaAndChroma) {
    const struct {
        // After the conversion r holds luma, g the red difference and b the blue difference, with
        // 32768 or 128 as neutral. For pure red, luma is 0.299 * 65535 = 19595. The rounded
        // factors do not cancel out exactly, so green comes back as 10.
        FColorInt color, lumaChroma, back;
        int max;
    } cases[] = {{{700, 700, 700}, {700, 32768, 32768}, {700, 700, 700}, 65535},
                 {{65535, 0, 0}, {19595, 65523, 21716}, {65535, 10, 0}, 65535},
                 {{30, 90, 200}, {85, 89, 193}, {30, 90, 200}, 255}};
    for (const auto& c : cases) {
        Image image(1, 1);
        *image.begin() = c.color;
        SRCNN_cvtRGB2YCbCr(image, c.max);
        EXPECT_EQ(FColorInt(*image.begin()), c.lumaChroma);
        SRCNN_cvtYCbCr2RGB(image, c.max);
        EXPECT_EQ(FColorInt(*image.begin()), c.back);
    }
}

TEST(SRCNNImageProc, OnlyStraightEdgesAreSmoothed) {
    const struct {
        const char* shows;
        double (*show)(int x, int y, int channel);
        bool isSmoothed;
    } cases[] = {{"slanted edge", [](int x, int y, int) { return 3 * x > y + 25 ? 40000.0 : 30000.0; }, true},
                 {"flat area", [](int, int, int) { return 30000.0; }, false},
                 {"spot", [](int x, int y, int) { return x == 10 && y == 10 ? 40000.0 : 30000.0; }, false},
                 {"bright line", [](int x, int, int) { return x == 10 ? 50000.0 : 100.0; }, false}};
    for (const auto& c : cases) {
        const Image before = Paint<FPixelClass48RGB>(24, 20, c.show), after = Paint<FPixelClass48RGB>(24, 20, c.show);
        SRCNN_preprecessing(after, 65535);
        // An edge must change at least one pixel, while the other pictures must stay exactly as
        // they were.
        EXPECT_EQ(CountChanged(before, after) > 0, c.isSmoothed) << c.shows;
    }
}

TEST(SRCNNImageProc, TapsOfADoubledRow) {
    const std::vector<BicubicTaps> taps = SRCNN_indexWeightBicubic(0, 8, 0.5f, 4);
    // Target 0 lies at -0.25 and would read samples -2 to 1; target 7 lies at 3.25 and would read
    // 2 to 5. Indices outside the row are moved to its ends.
    const int first[] = {0, 0, 0, 1}, last[] = {2, 3, 3, 3};  // of the samples 0 to 3
    EXPECT_TRUE(std::equal(first, first + 4, taps.front().index));
    EXPECT_TRUE(std::equal(last, last + 4, taps.back().index));
    const float weights[] = {-0.03515625f, 0.26171875f, 0.87890625f, -0.10546875f};  // for 0.25 before a sample
    // Target 2 lies at 2.5 * 0.5 - 0.5 = 0.75, so its third tap, sample 1, weighs most.
    for (int k = 0; k < 4; ++k) EXPECT_FLOAT_EQ(taps[2].weight[k], weights[k]) << k;
}

TEST(SRCNNImageProc, MasksWidenAndNarrow) {
    // An even size acts like the odd one below it, and 0 like 1: size 6 spreads the zero over 5 x
    // 5 pixels.
    const struct { int size, across; } cases[] = {{0, 1}, {2, 1}, {3, 3}, {5, 5}, {6, 5}};
    for (const auto& c : cases) {
        SRCNNMask mask(11, 9);
        std::fill(mask.values.begin(), mask.values.end(), uint8_t{255});
        mask[4][5] = 0;
        const std::vector<uint8_t> one = mask.values;
        SRCNN_erosion(mask, c.size);
        const int reach = c.across / 2;
        EXPECT_EQ(std::count(mask.values.begin(), mask.values.end(), 0), c.across * c.across) << c.size;
        // Two opposite corners together with the count show that the zeros form a square around
        // the starting point.
        EXPECT_EQ(mask[4 - reach][5 - reach] + mask[4 + reach][5 + reach], 0) << c.size;
        SRCNN_dilation(mask, c.size);
        // Dilation with the same size has to undo the erosion, leaving the single zero.
        EXPECT_EQ(mask.values, one) << c.size;
    }
}
