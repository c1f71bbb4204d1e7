#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/CovarianceDenoising.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// Levels of 1000 to 1200 in grey, and colour noise of 10 on them.
TEST(CovarianceDenoising, TakesColorNoiseAway) {
    Noise noise(-10, 10);
    const auto image =
        Paint<FPixelClassFlt32RGB>(70, 60, [&](int x, int y, int) { return 1000 + 2 * x + y + noise(); });
    *image.PixelAt(33, 30) = 5000.0f;  // above the limit of 4096
    Picture<FPixelClassFlt32RGB> target(70, 60), means(70, 60);
    CovarianceDenoising(target, image, means, 1, 11);
    auto getColor = [](const auto& picture) {
        double sum = 0;
        for (int y = 20; y < 40; ++y)
            for (int x = 20; x < 50; ++x) sum += std::fabs(picture.PixelAt(x, y)->r - picture.PixelAt(x, y)->g);
        return sum;
    };
    EXPECT_LT(getColor(target), 0.5 * getColor(image));
    EXPECT_NEAR(target.PixelAt(30, 30)->g, 1090, 15);
    EXPECT_EQ(target.PixelAt(33, 30)->g, 5000);
    EXPECT_NEAR(target.PixelAt(0, 0)->g, 1000 / 25.0, 2);  // one window instead of 25
}

}  // namespace
}  // namespace FPixelProc2
