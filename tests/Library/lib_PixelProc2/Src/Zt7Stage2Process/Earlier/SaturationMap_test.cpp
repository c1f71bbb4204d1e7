/*
 * Checks the helpers that mark saturated places, spread or average such marks and treat colours.
 * Most target maps begin at 9 and are compared as text, so the digits show both what a function
 * wrote and which pixels, mainly at the border, it left alone.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Earlier/SaturationMap.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/kit/Pictures.h"

namespace {

// The map as text: what was left alone shows the 9 that it begins with.
template <class Pixel>
std::vector<std::string> Show(const FPixmapTemplate<Pixel>& map) {
    std::vector<std::string> rows;
    for (int y = 0; y < map.GetRows(); ++y) {
        rows.emplace_back();
        for (int x = 0; x < map.GetCols(); ++x)
            rows.back() += static_cast<char>('0' + static_cast<int>(*map.PixelAt(x, y)));
    }
    return rows;
}
using Rows = std::vector<std::string>;

}  // namespace

TEST(SaturationMap, MarksClippedGreenAndKeepsMarks) {
    // Green rises by 1000 from column to column and clips from 13000 / (0.5 x 6) on.
    auto image = Paint<FPixelClassFlt32RGB>(9, 4, Ramp{0, 1000});
    Picture<FPixelClassFlt32Mono> before(9, 4);
    before.PixelAt(2, 2)->Set(1);
    auto map = Paint<FPixelClassFlt32Mono>(9, 4, Flat{9});
    // The limit is about 4333, so green is clipped from column 5 on. The mark at (2, 2) comes from
    // the earlier map.
    CreateSatMap(map, image, before, {1.5, 0.5, 2}, 6, 0, 3);
    EXPECT_EQ(Show(map), (Rows{"999999999", "900001119", "901001119", "900001119"}));
    EXPECT_EQ(FindSaturation({0, 13001, 0}, 0.5f), 1);
    EXPECT_EQ(FindSaturation({0, 13001, 0}, 1.5f), 0);
}

TEST(SaturationMap, SpreadsMarks) {
    Picture<FPixelClassFlt32RGB> image(8, 6);
    image.PixelAt(3, 3)->b = image.PixelAt(0, 5)->r = 100;
    Picture<FPixelClass8Mono> marks(8, 6);
    GenerateSatMapHN(marks, image, 100);
    // The mark at (3, 3) reaches its side neighbours and the row above but not the row below; the
    // one in the corner stays alone.
    EXPECT_EQ(Show(marks), (Rows{"00000000", "00000000", "00111000", "00111000", "00000000", "10000000"}));

    Picture<FPixelClassFlt32Mono> mask(5, 4);
    for (int i : {5, 6, 7, 10, 12, 13}) mask.begin()[i].Set(1);
    auto dilated = Paint<FPixelClassFlt32Mono>(5, 4, Flat{9});
    Dilation(dilated, mask);
    // (1, 2) has marks left, right and above and is set; (3, 1) has them only left and below and
    // is not even written.
    EXPECT_EQ(Show(dilated), (Rows{"99999", "91199", "91119", "99999"}));

    auto mean = Paint<FPixelClassFlt32Mono>(5, 4, Flat{9});
    MonoAveragingFilter(mean, Paint<FPixelClassFlt32Mono>(5, 4, Ramp{0}), 1, 0, 3);
    EXPECT_EQ(Show(mean), (Rows{"99999", "91239", "91239", "99999"}));
}

TEST(SaturationMap, TreatsColours) {
    FColorFloat32 color(3, 7, 5);
    SortRGBDescendZt7(color);
    EXPECT_EQ(color, FColorFloat32(7, 5, 3));
    auto image = Paint<FPixelClassFlt32RGB>(2, 2, Flat{10});
    // Source and target are the same picture, so this must work in place.
    NewNeutralizationKESTA(image, image, {1.5, 1, 2});
    EXPECT_EQ(FColorFloat32(*image.PixelAt(1, 1)), FColorFloat32(15, 10, 20));
}
