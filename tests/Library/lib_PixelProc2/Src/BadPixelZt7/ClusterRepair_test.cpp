/*
 * Checks the repair of clusters in the colour picture and in the blue plane, which have different
 * table layouts. Both are first compared with a plain search, also where the margin passes the
 * border. Then tables of several clusters show which ones the walk passes over and which ones end
 * it. The last test covers pixels that are repeated, marked or outside the picture.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterRepair.h"

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"

using namespace FPixelProc2;

TEST(ClusterRepair, EqualsThePlainSearch) {
    constexpr int kMargin = 8;
    const std::array<int, 3> bad[] = {{20, 31, 7}, {21, 31, 1}, {22, 31, 6}, {20, 32, 4}, {21, 33, 7}, {23, 34, 2}};
    // The cluster reaches 3 pixels past its corner. From (6, 7) the margin of 8 passes the left
    // and upper edges; from (34, 41) it passes the right one, as 37 + 8 = 45 in 41 columns.
    for (FPoint corner : {FPoint(20, 31), FPoint(6, 7), FPoint(34, 41)}) {
        std::vector<std::array<int, 3>> moved;
        const int dx = corner.GetX() - 20, dy = corner.GetY() - 31;
        // The colour table stores row and column one higher than the place in the picture, the
        // blue table stores them as they are. The other words of the header agree: 4 by 4, class
        // 2, then 6 pixels and the margin.
        std::vector<uint16_t> chroma = {4 | 4 << 7 | 2 << 14, static_cast<uint16_t>(corner.GetY() + 1),
                                        static_cast<uint16_t>(corner.GetX() + 1), 6 | kMargin << 8};
        std::vector<uint16_t> blue = {4 | 4 << 7 | 2 << 14, static_cast<uint16_t>(corner.GetY()),
                                      static_cast<uint16_t>(corner.GetX()), 6 | kMargin << 8};
        // {23, 34, 2} lies 3 to the right and 3 down: 3072 + 48 + 2 = 3122 for colour, but 768 + 3
        // = 771 for blue, where the entry has no channel bits.
        for (auto [x, y, code] : bad) {
            moved.push_back({x + dx, y + dy, code});
            chroma.push_back(static_cast<uint16_t>((y - 31) << 10 | (x - 20) << 4 | code));
            blue.push_back(static_cast<uint16_t>((y - 31) << 8 | (x - 20)));
        }
        auto paint = [] { return Paint<FPixelClassFlt32RGB>(41, 53, Noise(100, 200)); };
        auto before = paint(), picture = paint(), expected = paint();
        plain::RepairCluster<FPixelClassFlt32RGB, 3>(expected, corner.GetX(), corner.GetY(), 4, 4, kMargin, moved);
        RepairBadPixelClustersZt7(picture, chroma, 2, 25, nullptr, {});
        ExpectSame(picture, expected, before);

        // The plane has one channel, so the plain form is told that it is bad in all six pixels.
        for (auto& pixel : moved) pixel[2] = 1;
        auto paintBlue = [] { return Paint<FPixelClassFlt32Mono>(41, 53, Noise(100, 200)); };
        auto blueBefore = paintBlue(), plane = paintBlue(), blueExpected = paintBlue();
        plain::RepairCluster<FPixelClassFlt32Mono, 5>(blueExpected, corner.GetX(), corner.GetY(), 4, 4, kMargin, moved);
        RepairBadPixelClustersBlueZt7(plane, blue, 2, 25, {});
        ExpectSame(plane, blueExpected, blueBefore);
    }
}

// Clusters of a single pixel each, in a flat plane of 1000.
TEST(ClusterRepair, WalksTheTable) {
    constexpr uint16_t kClass = 1 << 14, kOther = 2 << 14, kWide = 26;
    auto cluster = [](uint16_t shape, int x, int y) {
        return std::vector<uint16_t>{shape, static_cast<uint16_t>(y), static_cast<uint16_t>(x), 1, 0};
    };
    struct {
        const char* what;
        // One of another class or outside the readout is passed over and the walk goes on. One of
        // the right class that lies at the edge or is 26 wide ends it, and the cluster behind
        // stays as it was.
        std::vector<uint16_t> before;  // another cluster in the table
        int shift;
        bool repaired;
    } cases[] = {
        {"alone", {}, 0, true},
        {"behind one of another class at the edge", cluster(kOther, 0, 0), 0, true},
        {"behind one at the edge", cluster(kClass, 5, 20), 0, false},
        {"behind one outside a smaller readout", cluster(kClass, 20, 20), 30, true},
        {"behind one that is too wide", cluster(kClass | kWide, 80, 80), 30, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto plane = Paint<FPixelClassFlt32Mono>(40, 40, Flat{1000});
        *plane.PixelAt(20, 20) = 5000;
        std::vector<uint16_t> table = c.before;
        std::ranges::copy(cluster(kClass, 20 + 2 * c.shift, 20 + 2 * c.shift), std::back_inserter(table));
        const Readout readout{c.shift, c.shift, {}, 0};
        // Without its last word the cluster is incomplete and must not be repaired. The second
        // call relies on this, since it uses the same plane.
        RepairBadPixelClustersBlueZt7(plane, std::span(table).first(table.size() - 1), 1, 25, readout);
        EXPECT_EQ(*plane.PixelAt(20, 20), 5000) << "cut off";
        RepairBadPixelClustersBlueZt7(plane, table, 1, 25, readout);
        EXPECT_EQ(*plane.PixelAt(20, 20), c.repaired ? 1000 : 5000);
    }
}

TEST(ClusterRepair, CountsPixels) {
    auto picture = Paint<FPixelClassFlt32RGB>(40, 40, Flat{1000});
    auto marks = Paint<FPixelClass8Mono>(40, 40, Flat{1});
    *picture.PixelAt(39, 20) = *picture.PixelAt(20, 20) = 5000;
    // The first table lists one pixel two times in a cluster of 1 by 1 and has to throw. The
    // second is well formed, but the map marks the whole picture, so its pixel keeps 5000.
    const std::vector<uint16_t> twice = {1 | 1 << 7, 21, 21, 2, 7, 7}, marked = {1 | 1 << 7, 21, 21, 1, 7};
    EXPECT_THROW(RepairBadPixelClustersZt7(picture, twice, 0, 25, nullptr, {}), FException);
    RepairBadPixelClustersZt7(picture, marked, 0, 25, &marks, {});
    EXPECT_EQ(picture.PixelAt(20, 20)->r, 5000);
    // Its second pixel lies outside the picture.
    const std::vector<uint16_t> cut = {2 | 1 << 7, 21, 40, 2, 7, 1 << 4 | 7};
    EXPECT_NO_THROW(RepairBadPixelClustersZt7(picture, cut, 0, 25, nullptr, {}));
}
