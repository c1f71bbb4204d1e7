/*
 * Compares Power and Exp with the double functions of the standard library, rounded to float, over
 * wide ranges of input, then checks overflow to infinity and underflow to 0.
 */
#include "Library/lib_PixelProc2/Src/Work/Power.h"

#include <gtest/gtest.h>

#include <limits>

TEST(Power, IsTheNearestFloat) {
    int wrong = 0, all = 0;
    for (float y : {0.33333334f, 0.41666666f, 1.5f, 2.4f, -0.7f, 0.01f})
        for (uint32_t bits = 0x00800000; bits < 0x7F800000; bits += 10007) {
            auto x = std::bit_cast<float>(bits);
            double exact = std::pow(static_cast<double>(x), static_cast<double>(y));
            float power = Power(x, y);
            wrong += power != static_cast<float>(exact);
            ++all;
            // Near the ends of the float range a relative error says little. Elsewhere 7e-8 is
            // just above the error of rounding itself, 2^-24 or about 6e-8.
            if (exact < 1e-37 || exact > 1e38) continue;
            ASSERT_NEAR(power / exact, 1, 7e-8) << x << " to the " << y;
        }
    // About 1.28 million results are compared, so at most 11 may differ.
    EXPECT_LT(wrong, all / 100000);
    EXPECT_EQ(Power(3, 0), 1);
    EXPECT_EQ(Power(1e30f, 9), std::numeric_limits<float>::infinity());
    EXPECT_EQ(Power(1e30f, -9), 0);
}

TEST(Exp, IsTheNearestFloat) {
    int wrong = 0, all = 0;
    for (float x = -103; x < 88.7f; x += 0.00037f, ++all)
        wrong += Exp(x) != static_cast<float>(std::exp(static_cast<double>(x)));
    EXPECT_LT(wrong, all / 100000);
    EXPECT_EQ(Exp(0), 1);
    EXPECT_EQ(Exp(-1e9f), 0);
    EXPECT_EQ(Exp(1e9f), std::numeric_limits<float>::infinity());
}
