/*
 * Checks CreateChromaResid on flat pictures, with the smooth one at half the size, against ratios
 * worked out by hand.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Earlier/ChromaResidual.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

TEST(ChromaResidual, IsTheRatioBeyondThreePercent) {
    struct {
        float own, smooth, compression;
        double expected;
    } cases[] = {{995, 995, 0, 1000},  {1015, 995, 0, 1000},
                 {1195, 995, 0, 1170}, {795, 995, 0, 830},
                 {-40, 995, 0, 35},    {60000, 0, 0, 32767},
                 {100, 100, 50, 1000}, {3200, 100, 100, 1000 * (100 * std::pow(32, 5 / 12.) + 5) / 105 - 30}};
    // Both values get 5 added, and the ratio times 1000 moves 30 towards 1000: 1200 / 1000 gives
    // 1200 - 30 = 1170. Negative values count as 0, so -40 gives 5 + 30 = 35, and large ratios
    // stop at 32767.
    for (const auto& [own, smooth, compression, expected] : cases) {
        const ColorPicture picture = Paint<Rgb>(4, 4, Flat{own}), half = Paint<Rgb>(2, 2, Flat{smooth});
        const Picture<FPixelClass48SRGB> residual(4, 4);
        CreateChromaResid(residual, half, picture, compression);
        for (const FPixelClass48SRGB& pixel : residual) EXPECT_NEAR(pixel.g, expected, 1) << own << " by " << smooth;
    }
}
