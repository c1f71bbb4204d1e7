/*
 * Copies bands of a float picture into one padded plane per colour and checks that margins repeat
 * the nearest edge pixel and that non-finite samples become 0.
 */
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(PaddedPlanes, RepeatTheEdgeAroundABand) {
    auto picture = Paint<FPixelClassFlt32RGB>(5, 4, Ramp(0, 1, 10, 100));
    // The ramp is x + 10 * y + 100 * c, so plane 1 at row 5, x = -3 repeats row 3, column 0: 130.
    PaddedPlanes planes(picture, 1, 3, 3, 2);  // rows -1 to 5
    for (int c = 0; c < 3; ++c)
        for (int y = -1; y <= 5; ++y)
            for (int x = -3; x < 5 + 3; ++x)
                EXPECT_EQ(planes.Row(c, y)[x], 100 * c + 10 * std::clamp(y, 0, 3) + std::clamp(x, 0, 4));
    EXPECT_EQ(planes.Row(1, 2) - planes.Row(1, 1), planes.GetLine());
}

TEST(PaddedPlanes, HoldFiniteNumbersOnly) {
    auto picture = Paint<FPixelClassFlt32RGB>(3, 1, Ramp(1, 1, 0, 0));
    picture.PixelAt(0, 0)->r = NAN;
    picture.PixelAt(1, 0)->g = -INFINITY;
    picture.PixelAt(2, 0)->b = INFINITY;
    const PaddedPlanes planes(picture, 0, 0, 1, 0);
    for (int c = 0; c < 3; ++c)
        for (int x = 0; x < 3; ++x) EXPECT_EQ(planes.Row(c, 0)[x], x == c ? 0 : x + 1);
    // The margin repeats the replaced 0, not the NaN of the picture.
    EXPECT_EQ(planes.Row(0, 0)[-1], 0);
}
