/*
 * Compares YUVMedian with PlainClip, pixel by pixel and without tolerance, and checks what it
 * writes for infinite input. The source holds luma, u and v in r, g and b, while the target
 * receives RGB.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ChromaClip.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2Process/PlainColors.h"
#include "tests/kit/Pictures.h"

TEST(ChromaClip, KeepsColourDifferencesWithinTheirNeighbours) {
    for (FSize size : {FSize(45, 13), FSize(16, 4), FSize(1, 1), FSize(3, 9)}) {
        auto yuv = Paint<FPixelClassFlt32RGB>(size.GetCols(), size.GetRows(), Noise(-500, 900));
        Picture<FPixelClassFlt32RGB> target(size.GetCols(), size.GetRows());
        const int half = size.GetRows() / 2;
        // The lower rows go first, so the two bands must not depend on each other. A picture of
        // one row gives half = 0, and the second call gets the empty range 0 to -1.
        YUVMedian(target, yuv, half, size.GetRows() - 1);
        YUVMedian(target, yuv, 0, half - 1);
        for (int y = 0; y < size.GetRows(); ++y)
            for (int x = 0; x < size.GetCols(); ++x) {
                const double luma = yuv.PixelAt(x, y)->r, u = PlainClip(yuv, x, y, 1), v = PlainClip(yuv, x, y, 2);
                ASSERT_EQ(
                    FColorFloat32(*target.PixelAt(x, y)),
                    FColorFloat32(FColorFloat(luma + 1.13983 * v, luma - 0.39465 * u - 0.5806 * v, luma + 2.03211 * u)))
                    << size.GetCols() << " columns, at " << x << ", " << y;
            }
    }
}

TEST(ChromaClip, WritesNothingThatIsNoNumber) {
    auto yuv = Paint<FPixelClassFlt32RGB>(9, 9, Flat{7});
    yuv.PixelAt(4, 4)->r = std::numeric_limits<float>::infinity();
    Picture<FPixelClassFlt32RGB> target(9, 9);
    YUVMedian(target, yuv, 0, 8);
    // The infinite luma would reach all three channels, so the whole pixel becomes 0.
    EXPECT_EQ(FColorFloat32(*target.PixelAt(4, 4)), FColorFloat32());
}
