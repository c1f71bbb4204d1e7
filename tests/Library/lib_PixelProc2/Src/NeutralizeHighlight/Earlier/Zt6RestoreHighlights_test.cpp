#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Zt6RestoreHighlights.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// In a picture of (4000, 8000, 4000) one corner clips in red and blue.
TEST(Zt6RestoreHighlights, TellsBlueAndTurnsGrey) {
    constexpr int kSize = 16;
    const FColorFloat32 sound(4000, 8000, 4000);
    auto image = Paint<FPixelClassFlt32RGB>(kSize, kSize, [](int, int, int c) { return c == 1 ? 8000 : 4000; });
    Picture<FPixelClass24RGB> clipped(kSize, kSize);
    for (int y = 10; y < kSize; ++y)
        for (int x = 10; x < kSize; ++x) {
            *clipped.PixelAt(x, y) = FColorInt(1, 0, 1);
            image.PixelAt(x, y)->b = 14000;
        }
    clipped.PixelAt(3, 3)->b = 1;  // alone
    image.PixelAt(3, 3)->b = 14000;
    image.PixelAt(0, 0)->r = 0;  // for whose colour nothing else is known
    image.PixelAt(0, 0)->g = 0;

    Zt6RestoreHighlights(image, clipped, 20000, {0, 0, kSize + 5, kSize - 1});
    EXPECT_EQ(clipped.PixelAt(3, 3)->b, 0);
    EXPECT_EQ(image.PixelAt(3, 3)->b, 14000);
    EXPECT_EQ(FColorFloat32(*image.PixelAt(7, 2)), sound);
    const float weight = std::sqrt(0.5f), amount = 4000 * weight;  // 25 clip around it, but it is not bright
    EXPECT_NEAR(image.PixelAt(12, 12)->g, 8000 - amount, 0.01);
    EXPECT_NEAR(image.PixelAt(12, 12)->b, 4000, 50);
    // Nine places around the last pixel lie in the picture.
    EXPECT_NEAR(image.PixelAt(15, 15)->g, 8000 - 4000 * 0.36f * weight, 0.01);

    // Bright without anything that clips.
    image = Paint<FPixelClassFlt32RGB>(kSize, kSize, Ramp{9000, 0, 0, 1000});
    Zt6RestoreHighlights(image, clipped = Picture<FPixelClass24RGB>(kSize, kSize), 5000, {4, 4, 4, 4});
    EXPECT_NEAR(image.PixelAt(4, 4)->b, 11000 - 2000 * weight, 0.01);
    EXPECT_EQ(image.PixelAt(5, 4)->b, 11000);
}

}  // namespace
}  // namespace FPixelProc2
