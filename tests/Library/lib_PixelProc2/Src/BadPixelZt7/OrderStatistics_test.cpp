/*
 * Checks picks by rank on short lists, where equal values hold separate ranks (the second largest
 * of 7, 7, 2 is 7) and a single value also answers for the second smallest.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/OrderStatistics.h"

#include <gtest/gtest.h>

#include <vector>

TEST(OrderStatistics, PickByRank) {
    struct {
        float (*find)(const float*, short);
        std::vector<float> list;
        float expected;
    } cases[] = {
        {FindSecondMax, {7, 7, 2}, 7}, {FindSecondMin, {1, 1, 4}, 1},       {FindSecondMin, {5}, 5},
        {FindSecondMax, {3, 9}, 3},    {FindThirdMax, {1, 15, 67, 89}, 15}, {FindThirdMax, {1, 15, 67}, 1},
    };
    for (const auto& c : cases) EXPECT_EQ(c.find(c.list.data(), static_cast<short>(c.list.size())), c.expected);
}
