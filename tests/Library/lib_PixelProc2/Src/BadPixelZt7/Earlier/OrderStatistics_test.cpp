/*
 * Checks picks by rank and the sorts on lists short enough to order by hand, including ranks
 * beyond the list and values beyond the limits.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/OrderStatistics.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

using List = std::vector<float>;

TEST(OrderStatistics, PickByRank) {
    // Equal values hold separate ranks: 7, 8, 8, 9 has 8 in third place.
    EXPECT_EQ(FindThirdMin(List{9, 8, 8, 7}.data(), 4), 8);
    float top, bottom;
    RankFloat(List{5, 1, 4}.data(), top, bottom, 3, 3);
    EXPECT_EQ(top, 1);
    EXPECT_EQ(bottom, 5);
    // Two values have no third, so both results stay at their starting limits.
    RankFloat(List{5, 1}.data(), top, bottom, 2, 3);
    EXPECT_EQ(top, -16383);
    EXPECT_EQ(bottom, 16383);
    // The second largest is -70000, but the answer goes no lower than -65536.
    EXPECT_EQ(BubbleSelectNthTop(List{-70000, 3}.data(), 2, 2), -65536);
    EXPECT_EQ(BubbleSelectNthBtm(List{9, 3, 5}.data(), 3, 2), 5);
    EXPECT_EQ(BubbleSelectNthTop(List{9, 3, 5}.data(), 3, 0), 9);  // ranks outside 1 to 24 are taken to them
    EXPECT_EQ(BubbleSelectNthBtm(List{9, 3, 5}.data(), 3, 25), 65536);
    EXPECT_EQ(heapMedian3(List{9, 1, 8, 2, 7, 3, 6, 4, 5}.data()), 5);
}

TEST(OrderStatistics, Sort) {
    List list = {1, 3, 2, 3};
    // This sort runs downwards, quickSort upwards with both bounds included.
    InsertionSort(list.data(), 4);
    EXPECT_EQ(list, (List{3, 3, 2, 1}));
    quickSort(list.data(), 0, 3);
    EXPECT_EQ(list, (List{1, 2, 3, 3}));

    FColorFloat32 colors[] = {{1, 2, 3}, {2, 5, 1}, {3, 4, 9}};
    // Channels are sorted separately: red ascending, green and blue descending.
    InsertionSort3(colors, 3);
    EXPECT_EQ(colors[0], FColorFloat32(1, 5, 9));
    EXPECT_EQ(colors[2], FColorFloat32(3, 2, 1));
    InsertionSort(colors, 3);
    EXPECT_EQ(colors[0], FColorFloat32(3, 5, 9));

    const List values = {4, 1, 3, 2, 8, 1};
    for (int k = 0; k < 6; ++k) {
        List sorted = values, moved = values;
        std::ranges::sort(sorted);
        int indices[] = {0, 1, 2, 3, 4, 5};
        EXPECT_EQ(quickSelect(moved.data(), indices, 0, 5, k), sorted[static_cast<size_t>(k)]);
        // The indices must move along with the values, so that each still tells where its value
        // came from.
        for (size_t i = 0; i < 6; ++i) EXPECT_EQ(moved[i], values[static_cast<size_t>(indices[i])]);
    }
}
