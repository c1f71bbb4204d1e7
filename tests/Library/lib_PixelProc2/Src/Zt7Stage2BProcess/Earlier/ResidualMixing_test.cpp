/*
 * Checks that the mixing goes from 1 over 0.75 to 0 as the largest channel shrinks, and that
 * MAXVAL raises channels to a minimum.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Earlier/ResidualMixing.h"

#include <gtest/gtest.h>

TEST(ResidualMixing, FallsWithBrightnessDownToNothing) {
    EXPECT_EQ(GetResidualMixing({1, 57344, 2}, 2, 400), 1);
    EXPECT_EQ(GetResidualMixing({14336, 1, 2}, 1, 400), 0.75f);
    EXPECT_EQ(GetResidualMixing({1, 1, 100}, 1, 400), 0);
    EXPECT_EQ(MAXVAL({1, 5, 3}, 2), FColorFloat(2, 5, 3));
}
