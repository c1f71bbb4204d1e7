/*
 * Checks what a tile holds after Load. With a noise model, a pixel that stands out from its
 * neighbours by more than the noise is brought back to the nearest of their values; with nullptr
 * the plane is taken as it is. Places beyond the plane repeat its edge.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueTile.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

using FPixelProc2::kBluePlaneNoise;

TEST(BlueTile, BringsSingleOutliersBackToTheirNeighbours) {
    // In flat surroundings of 100, whose noise is 8.
    struct {
        // 105 is within 8 of 100 and stays, 110 isn't and becomes 100. Beside a 900, a 1000 comes
        // down only to 900.
        const char* what;
        int x;
        float before, neighbour, after;  // the neighbour is the one to the right
    } const cases[] = {{"far above", 7, 1000, 100, 100},        {"within noise", 7, 105, 100, 105},
                       {"just above", 7, 110, 100, 100},        {"below", 7, 50, 100, 100},
                       {"a pair stays", 7, 1000, 1000, 1000},   {"next is higher", 7, 1000, 900, 900},
                       {"the border stays", 0, 1000, 100, 1000}};
    for (const auto& c : cases) {
        auto plane = Paint<FPixelClassFlt32Mono>(15, 9, Flat{100});
        plane.PixelAt(c.x, 4)->Set(c.before);
        plane.PixelAt(c.x + 1, 4)->Set(c.neighbour);
        BlueTile tile;
        tile.Load(plane, 0, 0, &kBluePlaneNoise);
        EXPECT_EQ(tile.Row(4)[c.x], c.after) << c.what;
        tile.Load(plane, 0, 0, nullptr);
        EXPECT_EQ(tile.Row(4)[c.x], c.before) << c.what;
    }
}

TEST(BlueTile, RepeatsThePlanesEdge) {
    // 20 columns and 3 rows more than a tile, so the last tile has only columns 0 to 19 and rows 0
    // to 2 of its own.
    auto plane = Paint<FPixelClassFlt32Mono>(BlueTile::kCols + 20, BlueTile::kRows + 3, Ramp{0, 1, 1000});
    BlueTile tile;
    for (int left : {0, BlueTile::kCols})
        for (int top : {0, BlueTile::kRows}) {
            tile.Load(plane, left, top, nullptr);
            // Counted from the top of the tile: 2 for the lower ones.
            EXPECT_EQ(tile.LastRow(), plane.GetRows() - 1 - top);
            for (int y : {-5, 0, 2, 3, BlueTile::kRows + 4})
                for (int x : {-5, 0, 19, 20, BlueTile::kCols + 4})
                    EXPECT_EQ(tile.Row(y)[x], plane
                                                  .PixelAt(std::clamp(left + x, 0, plane.GetCols() - 1),
                                                           std::clamp(top + y, 0, plane.GetRows() - 1))
                                                  ->v);
        }
}
