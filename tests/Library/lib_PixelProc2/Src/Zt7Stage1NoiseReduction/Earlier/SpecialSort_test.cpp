/*
 * Sorts five records in place and reads back their payloads: higher first numbers must come first,
 * and equal ones, such as 11 and 13, must keep their input order.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Earlier/SpecialSort.h"

#include <gmock/gmock.h>

TEST(SpecialSort, PutsLargeKeysFirstAndKeepsTheOrderOfEqualOnes) {
    PixVector records[] = {{1, 10}, {3, 11}, {2, 12}, {3, 13}, {1, 14}};
    SpecialSort(records);
    std::vector<uint32_t> order;
    for (const PixVector& record : records) order.push_back(record.payload);
    EXPECT_THAT(order, testing::ElementsAre(11, 13, 12, 10, 14));
}
