/*
 * Follows a picked point through three calculations. Its coordinates become fractions of the
 * visible part of a turned picture, the pixels around such a place are averaged, and the average
 * colour gives gains that make it grey. The tests feed each step by hand, so a failure points at a
 * single step.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "tests/kit/Pictures.h"

TEST(PickedPoint, IsSeenInTheTurnedPicture) {
    const FRect all(0, 0, 400, 300), part(100, 50, 300, 150);
    struct {
        // At 90 degrees (x, y) is seen at (1 - y, x): 50 of 300 rows becomes 250 / 300, and 100 of
        // 400 columns 0.25. The far edges of the part still count as inside, one step beyond them
        // does not.
        float x, y;
        FRect shown;
        int degrees;
        float seenX, seenY;  // -1: not at all
    } const cases[] = {
        {100, 50, all, 0, 0.25f, 50 / 300.0f},
        {100, 50, all, 90, 250 / 300.0f, 0.25f},
        {100, 50, all, 180, 0.75f, 250 / 300.0f},
        {100, 50, all, 270, 50 / 300.0f, 0.75f},
        {150, 75, part, 0, 0.25f, 0.25f},
        {300, 150, part, 90, 0, 1},
        {0, 0, all, 0, 0, 0},
        {99, 75, part, 0, -1, -1},
        {150, 151, part, 270, -1, -1},
        {0, 0, {}, 0, -1, -1},
    };
    for (const auto& c : cases) {
        const auto seen = NormalizeOffsetsAtPiker(c.x, c.y, c.shown, c.degrees);
        ASSERT_EQ(seen.has_value(), c.seenX >= 0) << (&c - cases);
        if (!seen) continue;
        EXPECT_EQ(seen->m_fX, c.seenX) << (&c - cases);
        EXPECT_EQ(seen->m_fY, c.seenY) << (&c - cases);
    }
}

// How much of the scene counts does not depend on the size of the picture.
TEST(PickedPoint, HasTheColourAroundIt) {
    const auto image = Paint<FPixelClass48RGB>(100, 60, Ramp(0, 1, 100));  // column + 100 x row
    struct {
        PictureOffset place;
        FSize full;
        double mean;
    } const cases[] = {
        {{0.5f, 0.5f}, {100, 60}, 49.5 + 2950},   // columns 46 to 53, rows 26 to 33
        {{0.5f, 0.5f}, {200, 120}, 49.5 + 2950},  // 48 to 51, 28 to 31
        {{0.5f, 0.5f}, {900, 540}, 50 + 3000},    // 3 x 3
        {{0.01f, 0}, {100, 60}, 2 + 150},         // columns 0 to 4, rows 0 to 3
        {{1, 1}, {900, 540}, 99 + 5900},
    };
    // The window shrinks as the full size grows, but to no less than 3 x 3. At the border only the
    // pixels inside are averaged: at {1, 1} that is column 99 of row 59 alone.
    for (const auto& c : cases) EXPECT_EQ(CalculateMeanAround(image, c.place, c.full).r, c.mean) << (&c - cases);
}

TEST(PickedPoint, BecomesGrey) {
    // The smallest channel keeps its value: 1000 / 2000, 1000 / 4000 and 1. A zero or NaN has no
    // such quotient, so all gains become 1.
    EXPECT_EQ(GetGrayBalanceGains({2000, 4000, 1000}, false), FColorFloat(0.5, 0.25, 1));
    EXPECT_EQ(GetGrayBalanceGains({0, 4000, 1000}, false), FColorFloat(1));
    EXPECT_EQ(GetGrayBalanceGains(FColorFloat(std::nan("")), false), FColorFloat(1));
    const FColorFloat color(2000, 4000, 1000);
    for (bool composed : {false, true}) {
        const FColorFloat grey = color * GetOutputGains(GetGrayBalanceGains(color, composed), false, composed);
        EXPECT_NEAR(grey.r, 1000, 0.1);
        EXPECT_NEAR(grey.g, 1000, 0.1);
        EXPECT_NEAR(grey.b, 1000, 0.1);
    }
}
