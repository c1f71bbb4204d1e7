/*
 * Checks the repair of clusters of bad pixels, read from a table of 16-bit words, against a plain
 * search. The same table drives a 16-bit and a float picture, and both must end exactly where the
 * plain form does. Tables whose entries name no usable channel or pixel must raise an exception.
 */
#include "Library/lib_PixelProc2/Src/BadPixel/ClusterRepair.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"

namespace FPixelProc2 {
namespace {

TEST(ClusterRepair, BothKindsOfPictureEqualThePlainSearch) {
    constexpr int kMargin = 6;
    for (const FPoint corner : {FPoint(14, 17), FPoint(0, 0), FPoint(27, 29)}) {
        std::vector<std::array<int, 3>> bad = {{0, 0, 7}, {1, 0, 1}, {1, 1, 6}, {2, 1, 4}};
        const auto x = static_cast<uint16_t>(corner.GetX()), y = static_cast<uint16_t>(corner.GetY());
        // The header holds width 3, height 2 from bit 7 and class 1 from bit 14, then row before
        // column, then 4 pixels with the margin from bit 8.
        std::vector<uint16_t> table = {3 | 2 << 7 | 1 << 14, y, x, 4 | kMargin << 8};
        // The entry has to be packed while dx and dy are still offsets: {2, 1, 4} gives 1024 + 32
        // + 4 = 1060. Afterwards they become places in the picture, as the plain form takes them.
        for (auto& [dx, dy, channels] : bad) {
            table.push_back(static_cast<uint16_t>(dy << 10 | dx << 4 | channels));
            dx += x, dy += y;
        }
        auto whole = Paint<FPixelClass48SRGB>(31, 33, Noise(-20, 200));
        auto picture = Paint<FPixelClassFlt32RGB>(31, 33, Flat{0}),
             expected = Paint<FPixelClassFlt32RGB>(31, 33, Flat{0});
        for (size_t i = 0; i < whole.Count(); ++i)
            picture.begin()[i] = expected.begin()[i] = FColorFloat32(FColorInt(whole.begin()[i]));
        plain::RepairCluster<FPixelClassFlt32RGB, 3>(expected, x, y, 3, 2, kMargin, bad);
        RepairBadPixelClusters(picture, table, 1, 25);
        RepairBadPixelClusters(whole, table, 1, 25);
        for (size_t i = 0; i < whole.Count(); ++i) {
            ASSERT_EQ(FColorFloat32(picture.begin()[i]), FColorFloat32(expected.begin()[i])) << i;
            ASSERT_EQ(FColorFloat32(FColorInt(whole.begin()[i])), FColorFloat32(expected.begin()[i])) << i;
        }
    }
}

TEST(ClusterRepair, EveryListedPixelMustBeMarked) {
    auto picture = Paint<FPixelClass48SRGB>(20, 20, Flat{100});
    const struct {
        const char* what;
        uint16_t col, entry;
    } cases[] = {{"no channel", 10, 0}, {"a channel that there isn't", 10, 9}, {"behind the edge", 19, 1 << 4 | 7}};
    // Channels lie in bits 0 to 2, so 9 sets a bit beyond them. The last case points to column 19
    // + 1 = 20, while the picture ends at 19.
    for (const auto& [what, col, entry] : cases) {
        const std::vector<uint16_t> table = {1 | 1 << 7, 10, col, 1, entry};
        EXPECT_THROW(RepairBadPixelClusters(picture, table, 0, 25), FException) << what;
    }
}

}  // namespace
}  // namespace FPixelProc2
