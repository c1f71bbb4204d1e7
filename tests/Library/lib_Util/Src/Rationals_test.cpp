/*
 * Checks conversions of the record's numbers: a zero denominator reads as 0, 0.5 becomes 16384,
 * negative numbers become 0, and 2 throws.
 */
#include "Library/lib_Util/Src/Rationals.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"

TEST(Rationals, NumbersOfTheRecord) {
    EXPECT_EQ(SRAT2FLOAT({5, 0}), 0);
    EXPECT_EQ(FLOAT2SRATIONAL(-0.25).iNumerator, -3);
    EXPECT_EQ(FLOAT2SRATIONAL(0.25).iNumerator, 3);
    EXPECT_EQ(FLOAT2US(0.5), 16384);
    EXPECT_EQ(FLOAT2US(-1), 0);
    EXPECT_THROW(FLOAT2US(2), FException);
}
