/*
 * Checks the convolution filter against a direct sum over the taps, for float pictures of three
 * channels and of one. The target starts filled with 5, so a pixel too near the edge for the whole
 * kernel must still hold 5 afterwards. Results are compared exactly, which ties the reference loop
 * to the precision in which the filter sums.
 */
#include "Library/lib_PixelProc2/Src/Filters/Earlier/ConvolutionFilters.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

// Filters tap by tap and compares, also the border, which must stay.
template <class Pixel, class Sum>
static void Compare(const std::vector<float>& kernel, int size, float divisor) {
    constexpr int kChannels = sizeof(Pixel) / sizeof(float);
    // The second picture has a single pixel inside the border; the third is narrower than a kernel
    // of 5, so nothing in it may change then.
    for (FSize picture : {FSize(53, 9), FSize(size, size), FSize(3, 30)}) {
        auto source = Paint<Pixel>(picture.GetCols(), picture.GetRows(), Noise(-9, 16383));
        auto target = Paint<Pixel>(picture.GetCols(), picture.GetRows(), Flat{5});
        FImageProcFilters::QelConvFilter(&target, &source, static_cast<unsigned int>(size), kernel.data(), 3);
        int r = size / 2;
        for (int y = 0; y < picture.GetRows(); ++y)
            for (int x = 0; x < picture.GetCols(); ++x)
                for (int c = 0; c < kChannels; ++c) {
                    float expected = 5;
                    if (x >= r && y >= r && x < picture.GetCols() - r && y < picture.GetRows() - r) {
                        Sum sum = 0;
                        for (int tap = 0; tap < size * size; ++tap)
                            sum += reinterpret_cast<float*>(source.PixelAt(x - r + tap % size, y - r + tap / size))[c] *
                                   kernel[tap];
                        expected = static_cast<float>(sum / divisor);
                    }
                    ASSERT_EQ(reinterpret_cast<float*>(target.PixelAt(x, y))[c], expected) << x << ", " << y;
                }
    }
}

TEST(ConvolutionFilters, EqualsThePlainLoopInsideTheBorder) {
    const std::vector<float> one = {2}, edges = {0, -1, 0, -1, 4, -1, 0, -1, 0};
    std::vector<float> blur(25, 1);
    blur[12] = 8;
    // Three channels are summed in double and divided by the kernel's sum, 24 + 8 = 32 for the
    // blur. One channel is summed in float and left undivided, hence the divisor 1 for the same
    // kernel.
    Compare<FPixelClassFlt32RGB, double>(one, 1, 2);
    Compare<FPixelClassFlt32RGB, double>(edges, 3, 1);  // adds up to 0: not divided
    Compare<FPixelClassFlt32RGB, double>(blur, 5, 32);
    Compare<FPixelClassFlt32Mono, float>(one, 1, 1);
    Compare<FPixelClassFlt32Mono, float>(blur, 5, 1);
    Picture<FPixelClassFlt32Mono> picture(9, 9), target(9, 9);
    // 25 values would be enough for 4 by 4 taps, so it is the even size that is refused.
    EXPECT_THROW(FImageProcFilters::QelConvFilter(&target, &picture, 4, blur.data(), 1), FExceptionPixelProc2);
}
