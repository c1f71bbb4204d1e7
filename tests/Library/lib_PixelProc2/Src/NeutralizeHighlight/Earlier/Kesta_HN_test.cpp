/*
 * Checks how bright pixels are blended towards grey, with one known colour and ramps that start
 * below, at or around its brightness. The first form changes a picture in place. The second reads
 * a colour picture and writes a weighted sum of the blended channels to a single plane.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Kesta_HN.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

TEST(Kesta_HN, PixelsTurnGreyAsTheyGetBrighter) {
    const FColorFloat mean(1 / 3.0);
    const FColorMatrix half(FColorFloat(0.5));
    const struct {
        const char* what;
        BrightnessRamp ramp;
        const FColorMatrix* colors;
        // Half way up, (6000 - 5000) / 2000 = 0.5, so red goes from 3000 to 4500. With the matrix,
        // brightness and grey both come from the halved colour, mean 3000, but are mixed into the
        // unchanged pixel: 9000 becomes 6000.
        FColorInt after;  // of (3000, 6000, 9000), whose mean is 6000
    } cases[] = {{"below the ramp", {mean, mean, 6000, 100, 1}, nullptr, {3000, 6000, 9000}},
                 {"above it", {mean, mean, 5000, 100, 1}, nullptr, {6000, 6000, 6000}},
                 {"half way", {mean, mean, 5000, 2000, 1}, nullptr, {4500, 6000, 7500}},
                 {"at half the strength", {mean, mean, 5000, 100, 0.5}, nullptr, {4500, 6000, 7500}},
                 {"without strength", {mean, mean, 5000, 100, -1}, nullptr, {3000, 6000, 9000}},
                 {"in other colours", {mean, mean, 2000, 2000, 1}, &half, {3000, 4500, 6000}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto image = Paint<FPixelClass48SRGB>(2, 2, Ramp{3000, 0, 0, 3000});
        Kesta_HN(image, c.ramp, c.colors);
        EXPECT_EQ(FColorInt(*image.PixelAt(1, 1)), c.after);
        if (c.colors) continue;
        auto chroma = Paint<FPixelClassFlt32RGB>(2, 3, Ramp{3000, 0, 0, 3000});
        Picture<FPixelClassFlt32Mono> plane(2, 3);
        Kesta_HN(plane, chroma, c.ramp, {1, 10, 100}, 1, 1);
        // The weights 1, 10 and 100 keep the channels apart: the unchanged colour gives 3000 +
        // 60000 + 900000 = 963000.
        EXPECT_FLOAT_EQ(*plane.PixelAt(1, 1), static_cast<float>(c.after.r + 10 * c.after.g + 100 * c.after.b));
        // Only row 1 was asked for, so the rows around it stay 0.
        EXPECT_EQ(*plane.PixelAt(1, 0) + *plane.PixelAt(1, 2), 0);
    }
}

}  // namespace
}  // namespace FPixelProc2
