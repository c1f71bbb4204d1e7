/*
 * Checks medians of three and five values against sorting, and a float comparison that returns an
 * int.
 */
#include "Library/lib_PixelProc2/Src/Filters/Median.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Ties included: each place takes each of as many values as there are places.
TEST(Median, IsTheMiddleOfAllOrders) {
    // The base 5 digits of the code are the values: 3125 codes cover all orders and ties.
    for (int code = 0; code < 5 * 5 * 5 * 5 * 5; code++) {
        std::vector<float> v;
        for (int i = 0, rest = code; i < 5; i++, rest /= 5) v.push_back(static_cast<float>(rest % 5));
        std::vector<float> three(v.begin(), v.begin() + 3), five = v;
        std::ranges::sort(three);
        std::ranges::sort(five);
        ASSERT_EQ(Median3(v[0], v[1], v[2]), three[1]) << code;
        ASSERT_EQ(Median5(v[0], v[1], v[2], v[3], v[4]), five[2]) << code;
    }
}

TEST(Median, ComparesByWholeSteps) {
    const float values[] = {2.9f, 2.1f, 1.0f, 3.5f, 1e30f};
    // 2.9 and 2.1 are less than 1 apart and count as equal. For 1e30, beyond any int, just the
    // sign is checked.
    EXPECT_EQ(ComparFLt32(&values[0], &values[1]), 0);
    EXPECT_EQ(ComparFLt32(&values[2], &values[3]), -2);
    EXPECT_GT(ComparFLt32(&values[4], &values[0]), 0);
}

}  // namespace
