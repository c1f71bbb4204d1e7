/*
 * Filters a plane in place with a function that reads three rows up and three rows down, and
 * compares the result with sums taken from an untouched twin.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/FilterInPlace.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

// Every pixel changes, while others still read it.
TEST(FilterInPlaceThreads, ShowsThePictureAsItWas) {
    constexpr int kReach = 3;
    for (int rows : {300, 17, 7}) {
        auto paint = [&] { return Paint<FPixelClassFlt32Mono>(5, rows, Noise(0, 100)); };
        auto before = paint(), plane = paint();
        auto addNeighbours = [&](const PaddedPlanes& planes, int y, FPixelClassFlt32Mono* row) {
            // Column 0 also reads the sample left of the row; the check below leaves that column
            // out.
            for (int x = 0; x < 5; ++x) row[x] = planes.Row(0, y - kReach)[x] + planes.Row(0, y + kReach)[x - 1];
        };
        // The last row is included: of 7 rows only row 3 is filtered, from rows 0 and 6.
        FilterInPlace(plane, kReach, rows - 1 - kReach, kReach, addNeighbours);
        for (int y = 0; y < rows; ++y)
            for (int x = 1; x < 5; ++x)
                ASSERT_EQ(*plane.PixelAt(x, y),
                          y < kReach || y >= rows - kReach
                              ? before.PixelAt(x, y)->v
                              : *before.PixelAt(x, y - kReach) + *before.PixelAt(x - 1, y + kReach));
    }
}
