/*
 * Tests the filling of dark pixels beside a highlight, which happens only where they repeat on
 * every other row at least three times. Each case paints a plane, darkens column 9 and expects
 * either the surrounding 10000 or the untouched dark value.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/HighlightBlueMismatch.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

// A highlight fills the columns up to 8. Right of it, column 9 is dark on odd rows.
TEST(HighlightBlueMismatch, FillsDarkPixelsThatRepeat) {
    // The last of five dark rows is 5 + 2 * 4 = 13, yet an area that ends at 12 includes it: the
    // area counts in steps of two pixels. So 12 covers the whole plane of 24, and 4 ends at row 8,
    // before the third dark row, 9.
    struct {
        const char* what;
        int darkRows;  // from row 5 on, every other one
        float highlight, dark;
        uint32_t cameraType;
        FRect area;
        int filled;
        int plainRow = 0;  // has no highlight
    } cases[] = {
        {"two in a row", 2, 16000, 9000, 23, {0, 0, 12, 12}, 0},
        {"three", 3, 16000, 9000, 23, {0, 0, 12, 12}, 3},
        {"more", 5, 16000, 9000, 23, {0, 0, 12, 12}, 5},
        {"too dark", 5, 16000, 8000, 23, {0, 0, 12, 12}, 0},
        {"not quite a highlight", 5, 14200, 9000, 23, {0, 0, 12, 12}, 0},
        {"one for the older sensor", 5, 14200, 9000, 22, {0, 0, 12, 12}, 5},
        {"area ends before the third", 5, 16000, 9000, 23, {0, 0, 12, 4}, 0},
        {"area larger than the plane", 5, 16000, 9000, 23, {-5, -5, 50, 50}, 5},
        {"two, and two below a row without highlights", 5, 16000, 9000, 23, {0, 0, 12, 12}, 0, 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto plane = Paint<FPixelClassFlt32Mono>(24, 24, [&](int x, int, int) { return x < 9 ? c.highlight : 10000; });
        // Row 9 is the third dark row. Without its highlight the run of five falls apart into two
        // and two, both too short.
        if (c.plainRow > 0) std::fill_n(plane.GetRowPtr(c.plainRow), 9, FPixelClassFlt32Mono{10000});
        for (int k = 0; k < c.darkRows; ++k) *plane.PixelAt(9, 5 + 2 * k) = c.dark;
        HighlightBlueMismatch(plane, c.cameraType, c.area);
        for (int k = 0; k < c.darkRows; ++k)
            EXPECT_EQ(*plane.PixelAt(9, 5 + 2 * k), k < c.filled ? 10000 : c.dark) << k;
    }
}
