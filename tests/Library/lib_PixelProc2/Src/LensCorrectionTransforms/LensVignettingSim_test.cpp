/*
 * Compares LensVignettingSim with the formula of its darkening, pixel by pixel on a flat picture.
 * A second test darkens a picture once as a whole and once in two parts, which must agree exactly,
 * and ends with a frame of a single pixel.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensVignettingSim.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

TEST(LensVignettingSim, DarkensTowardsTheCorners) {
    constexpr int kCols = 41, kRows = 31;
    struct {
        float strength, steepness;
        // The expected power is 2 + 10 * steepness, with steepness held to 1: 0.3 gives 5 and 7
        // gives 12. A strength of 0.96 counts as 1 and 0.04 as 0.
        double k, power;
    } const cases[] = {{1, 0, 1, 2}, {0.5f, 0.3f, 0.5, 5}, {0.96f, 7, 1, 12}, {0.04f, 0.5f, 0, 7}};
    for (const auto& c : cases) {
        auto image = Paint<FPixelClass48RGB>(kCols, kRows, Flat{60000});
        LensVignettingSim(image, c.strength, c.steepness, {kCols, kRows}, {});
        for (int y = 0; y < kRows; ++y)
            for (int x = 0; x < kCols; ++x) {
                // The centre is at (20, 15) and the radius is 1 in the corners, where full
                // strength leaves exp(-0.8), about 0.45 of the light.
                const double radius = std::hypot(x / 20.0 - 1, y / 15.0 - 1) / std::sqrt(2);
                const double wanted = 60000 * std::exp(-0.8 * std::pow(radius * c.k, c.power));
                // Results are cut, not rounded, so they lie up to 1 below the formula.
                ASSERT_NEAR(image.PixelAt(x, y)->g, wanted - 0.5, 0.5001) << (&c - cases) << ": " << x << ", " << y;
            }
        EXPECT_EQ(image.PixelAt(20, 15)->r, 60000);
    }
}

TEST(LensVignettingSim, PartsOfAFrameFitTogether) {
    auto whole = Paint<FPixelClass32ARGB>(50, 40, Noise(0, 255)),
         parts = Paint<FPixelClass32ARGB>(50, 40, Noise(0, 255));
    LensVignettingSim(whole, 0.7f, 0.2f, {50, 40}, {});
    for (int x : {0, 20}) {
        // A part shares the memory of the picture, so its rows stay 50 * 4 bytes apart, and its
        // offset tells where it lies in the frame.
        FPixmapTemplate<FPixelClass32ARGB> part(parts.PixelAt(x, 0), x ? 30 : 20, 40, 50 * 4);
        LensVignettingSim(part, 0.7f, 0.2f, {50, 40}, {x, 0});
    }
    for (size_t i = 0; i < whole.Count(); ++i) {
        ASSERT_EQ(whole.begin()[i].a, parts.begin()[i].a);
        ASSERT_EQ(whole.begin()[i].g, parts.begin()[i].g) << i;
    }
    auto line = Paint<FPixelClass24RGB>(1, 1, Flat{200});  // a frame without an extent
    LensVignettingSim(line, 1, 0, {1, 1}, {});
    EXPECT_LE(line.begin()->r, 200);
}
