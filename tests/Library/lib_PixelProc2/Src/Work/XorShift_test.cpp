/*
 * Checks steps of a xorshift generator against known numbers; each call moves the state on by one
 * word, so x ends up holding the first w.
 */
#include "Library/lib_PixelProc2/Src/Work/XorShift.h"

#include <gtest/gtest.h>

namespace {

TEST(XorShift, WalksItsSequence) {
    uint32_t x = 1, y = 2, z = 3, w = 4;
    for (uint32_t expected : {2061u, 6175u, 4u}) EXPECT_EQ(FPixelProc2::XorShift(x, y, z, w), expected);
    EXPECT_EQ(x, 4u);
    EXPECT_EQ(FPixelProc2::XorShiftFixed(1, 0), 2057u);
    EXPECT_EQ(FPixelProc2::XorShiftFixed(0x80000000, 0xFFFFFFFF), 0xFFFFFFFF ^ 0x1FFF ^ 0x80000000 ^ 0x800000);
}

}  // namespace
