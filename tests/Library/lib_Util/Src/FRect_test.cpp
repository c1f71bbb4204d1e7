/*
 * Checks that right and bottom lie one behind the last column and row: from left 10, SetX1(19)
 * gives right 20 and ten columns.
 */
#include "Library/lib_Util/Src/FRect.h"

#include <gtest/gtest.h>

namespace {

TEST(FRect, RightAndBottomLieOutside) {
    FRect rect(10, 20, 10, 20);
    EXPECT_TRUE(rect.IsEmpty());
    EXPECT_EQ(rect.GetX1(), 9);
    rect.SetX1(19);
    rect.SetRows(5);
    EXPECT_EQ(rect, FRect(10, 20, 20, 25));
    EXPECT_EQ(rect.GetCols(), 10);
    rect.OffsetRect(5, -5);
    EXPECT_EQ(rect, FRect(15, 15, 25, 20));
}

}  // namespace
