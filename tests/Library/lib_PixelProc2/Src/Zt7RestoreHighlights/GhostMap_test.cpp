/*
 * Checks how marked ghosts are counted and how the bright pixels they stand for are pulled down to
 * their surroundings. Ghosts builds a picture with a chosen number of them, in a chroma plane and
 * in a blue plane of twice the size. Removal is tried with and without the blue plane, at the
 * count where it sets in, and on a picture turned upside down.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostMap.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

TEST(GhostMap, TellsHowManyGhostsAreAround) {
    for (auto [count, cell] : {std::pair(1, 1), {2, 5}, {6, 5}, {7, 7}}) {
        Picture<FPixelClass8Mono> map(90, 50);
        // The first ghost lies at (48, 20) itself, the next at 64 and 32 in the same row, then
        // three in row 24. The seventh, at (48, 28), is two steps below and still raises the cell
        // to 7.
        for (int i = 0; i < count; ++i) *map.PixelAt(32 + (i + 1) % 3 * 16, 20 + i / 3 * 4) = kGhost;
        FillGhostMap(map);
        EXPECT_EQ(*map.PixelAt(48, 20), cell) << count;
        EXPECT_EQ(*map.PixelAt(49, 20), 0);
    }
}

// Ghosts of 5000 on a ground of 1000 that is 600 above and below them.
struct Ghosts {
    // Places six ghosts per row, row by row, and has room for 120.
    explicit Ghosts(int count) {
        for (int y = 20; y < 100; y += 4)
            for (int x = 32; x <= 112 && count > 0; x += 16, --count) {
                *chroma.PixelAt(x, y) = FColorFloat32(5000);
                // One chroma pixel covers 2 x 2 blue samples.
                for (int i = 0; i < 4; ++i) *blue.PixelAt(2 * x + i % 2, 2 * y + i / 2) = 5000;
                *chroma.PixelAt(x + 1, y) = FColorFloat32(2000, 1000, 1000);  // it has spilt over
                *map.PixelAt(x, y) = kGhost;
            }
    }
    // Ghosts lie in even rows, so they have 1000 to the left and right and 600 above and below.
    static double Ground(int, int y, int) { return y % 2 ? 600 : 1000; }
    Picture<FPixelClassFlt32RGB> chroma = Paint<FPixelClassFlt32RGB>(150, 121, Ground);
    Picture<FPixelClassFlt32Mono> blue =
        Paint<FPixelClassFlt32Mono>(300, 242, [](int x, int y, int) { return Ground(x, y / 2, 0); });
    Picture<FPixelClass8Mono> map{150, 121};
};

TEST(GhostMap, AHundredGhostsInCompanyArePulledDown) {
    for (int count : {99, 100}) {
        // With 99 ghosts both pictures must stay as they are.
        const bool act = count == 100;
        Ghosts full(count), reduced(count);
        Zt7GhostRemoval(FullSamples{full.chroma, full.blue}, full.map);
        Zt7GhostRemoval(ChromaSamples{reduced.chroma}, reduced.map);
        // The right neighbour becomes a mean of its own, in which the one that is most like it counts most; the ghost
        // that of left and right, where less happens than above and below.
        for (auto [ghosts, right] : {std::pair(&full, 831.9f), {&reduced, 813.1f}}) {
            EXPECT_NEAR(ghosts->chroma.PixelAt(49, 24)->r, act ? right : 2000, 0.1);
            EXPECT_NEAR(ghosts->chroma.PixelAt(48, 24)->r, act ? (1000 + right) / 2 : 5000, 0.1);
            EXPECT_EQ(ghosts->chroma.PixelAt(52, 24)->r, 1000);
        }
        // ChromaSamples carries no blue plane, so the one beside it keeps its ghost.
        EXPECT_EQ(*reduced.blue.PixelAt(96, 48), 5000);
    }
}

TEST(GhostMap, AboveAndBelowAreAlike) {
    Ghosts upright(120), upsideDown(120);
    // The last row is 120, a multiple of 4, so turning the picture over puts rows with ghosts on
    // rows of the same grid.
    const int last = upright.chroma.GetRows() - 1;
    // Noise covers the painted ghosts too, but their marks stay in the map. Both pictures must
    // hold the same noise, so the second is copied from the first.
    Paint(upright.chroma.begin(), 150, last + 1, Noise(500, 1500));
    for (int y = 0; y <= last; ++y) {
        std::copy_n(upright.chroma.GetRowPtr(y), 150, upsideDown.chroma.GetRowPtr(last - y));
        std::copy_n(upright.map.GetRowPtr(y), 150, upsideDown.map.GetRowPtr(last - y));
    }
    Zt7GhostRemoval(ChromaSamples{upright.chroma}, upright.map);
    Zt7GhostRemoval(ChromaSamples{upsideDown.chroma}, upsideDown.map);
    for (int y = 0; y <= last; ++y)
        for (int x = 0; x < 150; ++x)
            ASSERT_NEAR(upright.chroma.PixelAt(x, y)->g, upsideDown.chroma.PixelAt(x, last - y)->g, 0.01)
                << x << ' ' << y;
}

}  // namespace
