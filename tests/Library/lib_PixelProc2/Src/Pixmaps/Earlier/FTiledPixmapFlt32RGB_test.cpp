#include "Library/lib_PixelProc2/Src/Pixmaps/Earlier/FTiledPixmapFlt32RGB.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

// 3 x 2 tiles of 33 x 30 pixels with borders of 4 x 3; one column of the picture is left over.
struct Tiles {
    static constexpr int kCols = 100, kRows = 60, kWidth = 33 + 8, kHeight = 30 + 6;
    std::vector<FPixelClassFlt32RGB> storage = std::vector<FPixelClassFlt32RGB>(6 * kWidth * kHeight);
    FTiledPixmapFlt32RGB view{storage.data(), kCols, kRows, 3, 2, 4, 3};

    FColorFloat32 At(int tile, int x, int y) const { return storage[(tile * kHeight + y) * kWidth + x]; }
};

FColorFloat32 PixelAt(int x, int y) { return {static_cast<float>(x), static_cast<float>(y), 7}; }
const auto kPlaces = [](int x, int y, int channel) { return channel == 0 ? x : channel == 1 ? y : 7; };

}  // namespace

TEST(FTiledPixmapFlt32RGB, BordersShowTheNeighboursAndRepeatTheTileAtTheEdge) {
    auto colour = Paint<FPixelClassFlt32RGB>(100, 60, kPlaces);
    auto whole = Paint<FPixelClass48SRGB>(100, 60, kPlaces);
    for (FPixmap* source : std::initializer_list<FPixmap*>{&colour, &whole}) {
        Tiles tiles;
        tiles.view.InitializeTilesFromPixMap(source);
        struct {
            int tile, x, y, imageX, imageY;
        } const cases[] = {
            {4, 4, 3, 33, 30},   {4, 36, 32, 65, 59},                                           // corners of the inside
            {4, 0, 0, 29, 27},   {4, 40, 0, 69, 27},  {4, 0, 20, 29, 47},  {4, 20, 0, 49, 27},  // neighbours
            {1, 40, 35, 69, 32}, {1, 0, 35, 29, 32},  {1, 20, 35, 49, 32}, {0, 10, 0, 6, 1},
            {0, 0, 10, 1, 7},    {0, 0, 0, 1, 1},                           // first edges repeat the second line
            {5, 10, 35, 72, 59}, {5, 40, 10, 98, 37}, {5, 40, 35, 98, 59},  // last edges the last one
            {1, 0, 0, 29, 1},                                               // no upper neighbour: from the left border
        };
        for (const auto& c : cases)
            EXPECT_EQ(tiles.At(c.tile, c.x, c.y), PixelAt(c.imageX, c.imageY))
                << "tile " << c.tile << " at " << c.x << ", " << c.y;
    }
    auto other = Paint<FPixelClass48RGB>(100, 60, kPlaces);
    EXPECT_THROW(Tiles().view.InitializeTilesFromPixMap(&other), FException);
}

TEST(FTiledPixmapFlt32RGB, ComesBackAsItWasWithAndWithoutFading) {
    auto source = Paint<FPixelClassFlt32RGB>(100, 60, Noise(-1000, 1000));
    Tiles tiles;
    tiles.view.InitializeFromPixMap(&source);
    for (unsigned int blend : {0u, 3u}) {
        auto target = Paint<FPixelClassFlt32RGB>(100, 60, Flat{5});
        tiles.view.ConvertToPixMapWithBlend(&target, blend);
        for (int y = 0; y < 60; ++y) {
            for (int x = 0; x < 99; ++x)
                ASSERT_NEAR(target.PixelAt(x, y)->g, source.PixelAt(x, y)->g, blend ? 1e-4 : 0) << x << ", " << y;
            EXPECT_EQ(target.PixelAt(99, y)->g, 5);  // belongs to no tile
        }
    }
}

TEST(FTiledPixmapFlt32RGB, FadesLinearlyFromTileToTile) {
    Tiles tiles;  // each tile, borders included, shows its own number
    for (size_t i = 0; i < tiles.storage.size(); ++i)
        tiles.storage[i] = static_cast<float>(i / (Tiles::kWidth * Tiles::kHeight));
    auto target = Paint<FPixelClassFlt32RGB>(100, 60, Flat{0});
    tiles.view.ConvertToPixMapWithBlend(&target, 2);
    for (int i = 0; i <= 6; ++i) {
        float away = std::clamp((static_cast<float>(i) - 1) / 4, 0.f, 1.f);
        EXPECT_EQ(target.PixelAt(33 - 3 + i, 5)->r, away);      // from 0 to 1, centred on the right tile's first
        EXPECT_EQ(target.PixelAt(5, 30 - 4 + i)->r, 3 * away);  // from 0 to 3, centred on the upper tile's last
    }
}
