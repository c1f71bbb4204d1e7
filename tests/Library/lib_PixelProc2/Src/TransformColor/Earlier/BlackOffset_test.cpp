/*
 * Checks the estimate of how far black lies above a known offset, on a picture whose left part is
 * dark and whose right part is bright. The bright part must not enter the mean, and the estimate
 * must be zero when there is too little to judge by.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/BlackOffset.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// Black at 103, 104 and 106 on the left, a bright wall on the right.
double Show(int x, int, int channel) { return x >= 200 ? 5000 : channel == 2 ? 106 : 103 + channel; }

}  // namespace

TEST(BlackOffset, IsTheMeanOfTheDarkestPixels) {
    const FColorFloat level(10, 10, 10);
    // Taken off the dark values 103, 104 and 106, this leaves the means 3, 4 and 6.
    const FColorInt offset(100);
    const auto image = Paint<FPixelClass48SRGB>(400, 300, Show);
    const auto floats = Paint<FPixelClassFlt32RGB>(400, 300, Show);
    const double dark = 45 * 68;  // every fourth pixel of every fourth row, without the margins
    // Damping acts like additional pixels of value 0 and pulls the mean down: for red 3 * 3060 /
    // 3260 = 2.82 with 200 and 2.65 with 400. Passing true switches it off and gives exactly 3.
    const struct {
        FColorFloat black;
        double damping;
    } cases[] = {{EstimateBlackOffsetF(image, level, offset), 200},
                 {EstimateBlackOffsetF(floats, level, offset), 400},
                 {EstimateBlackOffsetF(floats, level, offset, true), 0}};
    for (const auto& c : cases) {
        EXPECT_NEAR(c.black.r, 3 * dark / (dark + c.damping), 1e-9);
        EXPECT_NEAR(c.black.g, 4 * dark / (dark + c.damping), 1e-9);
        EXPECT_NEAR(c.black.b, 6 * dark / (dark + c.damping), 1e-9);
    }
    // Fractions are cut, not rounded: 2.82, 3.75 and 5.63 become 2, 3 and 5.
    EXPECT_EQ(EstimateBlackOffset(image, level, offset), FColorInt(2, 3, 5));
}

TEST(BlackOffset, IsNothingWithoutEnoughDarkPixels) {
    const FColorFloat none, level(10, 10, 10);
    const FColorInt offset(100);
    // All of this picture is dark, but it is too small to give an estimate.
    EXPECT_EQ(EstimateBlackOffsetF(Paint<FPixelClass48SRGB>(200, 190, Show), level, offset), none);
    EXPECT_EQ(EstimateBlackOffsetF(Paint<FPixelClass48SRGB>(400, 300, Flat{5000}), level, offset), none);
    EXPECT_EQ(EstimateBlackOffsetF(Paint<FPixelClass48SRGB>(400, 300, Show), none, offset), none);
    EXPECT_EQ(EstimateBlackOffsetF(Picture<FPixelClassFlt32RGB>(0, 0), level, offset), none);
}
