/*
 * Takes means from a ramp whose values tell the columns and rows that went into them, over areas
 * and around points, down to areas without a pixel, which give a result that is not finite.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(ImageMean, OfAnAreaAndAroundAPoint) {
    const auto image = Paint<FPixelClass48RGB>(100, 100, Ramp(1000, 10, 1, 100));  // 1000 + 10 x + y + 100 channel
    // Right and bottom are excluded: columns 0 and 1 average to 5 above 1000.
    EXPECT_EQ(CalculateImageMean(image, {0, 0, 2, 1}, false), FColorFloat(1005, 1105, 1205));
    EXPECT_EQ(CalculateImageMean(image, {0, 0, 2, 1}, true), FColorFloat(1005, 1105, 1005));
    EXPECT_FALSE(IsFinite(CalculateImageMean(image, {5, 5, 5, 9}, false)));

    // Only the overlap counts, columns 7 and 8 of row 8.
    EXPECT_EQ(CalculateImageMean(image, {0, 0, 9, 9}, {7, 8, 100, 100}, false).r, 1000 + 75 + 8);
    EXPECT_FALSE(IsFinite(CalculateImageMean(image, {0, 0, 9, 9}, {9, 8, 100, 100}, false)));

    const FRect all(0, 0, 100, 100);
    // The first coordinate runs down the rows, the second across the columns: row 50 and column
    // 25, with five pixels to each side.
    EXPECT_EQ(CalculateImageMeanLocal(image, all, 0.5f, 0.25f, 5, false), FColorFloat(1300, 1400, 1500));
    EXPECT_EQ(CalculateImageMeanLocal(image, all, 1, 0, 5, false).r, 1000 + 25 + 97);  // columns 0 to 5, rows 95 to 99
    EXPECT_EQ(CalculateImageMeanLocal(image, all, 1, 1, 0, false).r, 1000 + 990 + 99);

    // The picture shows what lies 40 columns and 20 rows inside a larger area.
    const FRect larger(0, 0, 200, 200);
    const FPoint origin(40, 20);
    // Row 70 and column 65 of the larger area are row 50 and column 25 here.
    EXPECT_EQ(CalculateImageMeanLocal(image, larger, 0.35f, 0.325f, 5, false, origin).r, 1000 + 250 + 50);
    EXPECT_EQ(CalculateImageMeanLocal(image, larger, 0.1f, 0.2f, 1, false, origin).r, 1000 + 5 + 0.5);
    EXPECT_FALSE(IsFinite(CalculateImageMeanLocal(image, larger, 0, 0, 5, false, origin)));
}
