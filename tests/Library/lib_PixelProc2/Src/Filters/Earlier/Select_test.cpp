/*
 * Checks a selection of the k-th smallest value that counts from 1 and works in place. Element 0
 * of the array must stay untouched, and the others may be reordered but not lost. Whole numbers
 * from a small range make ties frequent.
 */
#include "Library/lib_PixelProc2/Src/Filters/Earlier/Select.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "tests/kit/Pictures.h"

TEST(Select, FindsTheKthSmallest) {
    Noise noise(0, 9);
    for (unsigned int n = 1; n <= 25; ++n)
        for (unsigned int k = 1; k <= n; ++k) {
            std::vector<float> values = {-1};  // not part of them
            for (unsigned int i = 0; i < n; ++i) values.push_back(static_cast<float>(std::floor(noise())));
            std::vector<float> sorted = values;
            std::sort(sorted.begin() + 1, sorted.end());
            EXPECT_EQ(Select(k, n, values.data()), sorted[k]) << k << " of " << n;
            EXPECT_EQ(values[0], -1);
            EXPECT_TRUE(std::is_permutation(values.begin(), values.end(), sorted.begin()));
        }
}

TEST(Select, EndsOnAscendingValuesAndOnNotANumber) {
    float ascending[] = {0, 1, 2, 3};
    EXPECT_EQ(Select(2, 3, ascending), 2);
    constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
    // The 512 masks put a NaN into each subset of the nine places; i * 5 % 9 fills the rest with
    // distinct values. The result is ignored, since no order is defined with NaN: the call just
    // has to end and stay inside the array.
    for (unsigned int mask = 0; mask < 512; ++mask) {
        std::vector<float> values(10);  // the address sanitizer sees whoever walks off the end
        for (unsigned int i = 0; i < 9; ++i) values[i + 1] = mask >> i & 1 ? kNaN : static_cast<float>(i * 5 % 9);
        Select(5, 9, values.data());
    }
}
