/*
 * Compares Gaussian kernels with the formula, in one and two dimensions, then turns the square one
 * into an unsharp mask in place. The kernels are normalized to a sum of 1, and the mask must keep
 * that sum.
 */
#include "Library/lib_PixelProc2/Src/Filters/GaussianKernels.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

using namespace FPixelProc2;

TEST(GaussianKernels, LineIsCentredOnTheRadius) {
    auto whole = CreateGaussianKernel(2, 1);
    double sum = 1 + 2 * std::exp(-0.5) + 2 * std::exp(-2);
    const double expected[] = {std::exp(-2) / sum, std::exp(-0.5) / sum, 1 / sum, std::exp(-0.5) / sum,
                               std::exp(-2) / sum};
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(whole[i], expected[i], 1e-7);
    // A radius of 1.5 gives four taps at -1.5, -0.5, 0.5 and 1.5, so there is no middle tap and
    // each half adds up to 0.5.
    auto half = CreateGaussianKernel(1.5f, 1);
    EXPECT_EQ(half[0], half[3]);
    EXPECT_EQ(half[1], half[2]);
    EXPECT_NEAR(half[0] + half[1], 0.5, 1e-7);
}

TEST(GaussianKernels, SquareTurnsIntoAnUnsharpMask) {
    auto kernel = CreateGaussianKernel2D(2, 3, 1, 0.5f);  // 5 columns, 3 rows
    EXPECT_NEAR(std::accumulate(&kernel[0], &kernel[15], 0.0), 1, 1e-6);
    EXPECT_NEAR(kernel[5] / kernel[7], std::exp(-0.5 * 4 / 9), 1e-6);  // two columns away
    EXPECT_NEAR(kernel[2] / kernel[7], std::exp(-0.5 / 0.25), 1e-6);   // one row away
    float centre = kernel[7], corner = kernel[0];
    CreateUnsharpMask2D(kernel.get(), 2, 1, 0.5f);
    EXPECT_NEAR(std::accumulate(&kernel[0], &kernel[15], 0.0), 1, 1e-6);
    // The mask is 1.5 times the single centre pixel minus half the blur, and 1.5 - 0.5 = 1 keeps
    // the sum.
    EXPECT_FLOAT_EQ(kernel[7], 1.5f - centre / 2);
    EXPECT_FLOAT_EQ(kernel[0], -corner / 2);
}
