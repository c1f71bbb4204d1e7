/*
 * Pins how colours become integers: 32-bit floats lose their fraction, doubles turn 1.5 into 2,
 * and NaN gives the lower limit.
 */
#include "Library/lib_PixelProc2/Src/Color/FColor.h"

#include <gtest/gtest.h>

TEST(FColor, IntegersAreCutAndLimited) {
    EXPECT_EQ(FColorInt(FColorFloat32(-1.9f, 1.9f, 3e9f)), FColorInt(-1, 1, 2147483647));
    EXPECT_EQ(FColorInt(FColorFloat(-1.9, 1.5, -3e9)), FColorInt(-1, 2, -2147483647));
    EXPECT_EQ(FColorInt(FColorFloat32(0 / 0.f)).g, -2147483647);
}
