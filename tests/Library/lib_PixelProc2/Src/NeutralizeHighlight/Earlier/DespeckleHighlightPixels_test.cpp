/*
 * Plants one outlier in the red channel and one on the blue plane of an otherwise regular picture,
 * and checks whether despeckling pulls them back. Where it does, the value becomes the nearest one
 * found in the surroundings, and the samples beside it stay as they were.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/DespeckleHighlightPixels.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

TEST(DespeckleHighlightPixels, PullsThemBackToTheirSurroundings) {
    const struct {
        const char* what;
        int x, y;
        float value, after;  // of red and of one blue sample, among others of 1000 to 1015
        int clipX = 0, clipY = 0;
    } cases[] = {{"far above", 16, 6, 1500, 1015},
                 {"far below", 16, 10, 500, 1000},
                 {"a little above", 32, 6, 1020, 1020},
                 {"beside the grid", 17, 6, 1500, 1500},
                 {"last row", 16, 14, 1500, 1500},
                 {"last column", 48, 6, 1500, 1500},
                 {"beside a clipped pixel", 16, 6, 1500, 1500, 18, 8},
                 {"farther away", 16, 6, 1500, 1015, 14, 8}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Each block of 4 x 4 pixels holds every value from 1000 to 1015 once, so a high outlier
        // falls to 1015 and a low one rises to 1000.
        auto level = [](int x, int y, int) { return 1000 + x % 4 + 4 * (y % 4); };
        auto chroma = Paint<FPixelClassFlt32RGB>(49, 15, level);
        auto blue = Paint<FPixelClassFlt32Mono>(98, 30, [&](int x, int y, int) { return level(x / 2, y / 2, 0); });
        // Only the blue plane is clipped here. Such a sample at colour pixel (18, 8) prevents the
        // repair at (16, 6), one at (14, 8) does not.
        if (c.clipX) *blue.PixelAt(2 * c.clipX + 1, 2 * c.clipY) = 14300;
        chroma.PixelAt(c.x, c.y)->r = c.value;
        *blue.PixelAt(2 * c.x, 2 * c.y + 1) = c.value;
        DespeckleHighlightPixels(chroma, blue);
        const FColorFloat32 after = *chroma.PixelAt(c.x, c.y);
        EXPECT_EQ(after.r, c.after);
        EXPECT_EQ(after.g, level(c.x, c.y, 0));
        EXPECT_EQ(*blue.PixelAt(2 * c.x, 2 * c.y + 1), c.after);
        EXPECT_EQ(*blue.PixelAt(2 * c.x + 1, 2 * c.y), after.g);
    }
}

}  // namespace
}  // namespace FPixelProc2
