/*
 * Checks the map of logarithmic gains on a picture with a dark and a bright half, on flat and tiny
 * pictures, and for its suggested strength. The map is positive where the surroundings are dark
 * and negative where they are bright. The source of the working memory must not change the result,
 * and capture data must make up for a darker exposure.
 */
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

using Map = Picture<FPixelClass16SMono>;

// Dark on the left, bright on the right, with a spot of the other kind in each half.
double TwoHalves(int x, int y, int) {
    // The spots cover 9 x 9 pixels, at columns 59 to 67 and 187 to 195 in rows 41 to 49. The left
    // one is 6000 among 100, the right one 100 among 6000.
    const bool spot = y > 40 && y < 50 && (x % 128 > 58 && x % 128 < 68);
    return (x < 128) != spot ? 100 : 6000;
}

}  // namespace

TEST(RetinexMap, TellsWhatDarkSurroundingsLack) {
    const auto image = Paint<FPixelClassFlt32RGB>(256, 96, TwoHalves);
    Map map(256, 96), lent(256, 96);
    MEM_INFO none;
    GenerateRetinexLogGain(image, map, {}, none, nullptr);
    auto at = [&](int x, int y) { return static_cast<int>(*map.PixelAt(x, y)); };
    EXPECT_GT(at(20, 80), 1000);         // dark
    EXPECT_LT(at(230, 80), -1000);       // bright
    EXPECT_GT(at(64, 45), at(200, 80));  // a light among shadows stays one

    std::vector<unsigned char> memory(1 << 20);
    MEM_INFO block(memory.data(), memory.size());
    // Working in lent memory must give the same map as working without it, and the whole block
    // must be free again afterwards.
    GenerateRetinexLogGain(image, lent, {}, block, nullptr);
    EXPECT_TRUE(std::equal(map.begin(), map.end(), lent.begin()));
    EXPECT_EQ(block.m_ullFree, memory.size());

    // Half as bright at twice the gain.
    const auto darker = Paint<FPixelClassFlt32RGB>(256, 96, [](int x, int y, int c) { return TwoHalves(x, y, c) / 2; });
    // Either 200 instead of 100 in the third field or 0.5 in the fourth makes up for the halved
    // samples. The maps are compared exactly with the one made from the default capture.
    for (const RetinexCapture& capture : {RetinexCapture{1, 1, 200, 0}, {1, 1, 100, 0.5}}) {
        GenerateRetinexLogGain(darker, lent, capture, none, nullptr);
        EXPECT_TRUE(std::equal(map.begin(), map.end(), lent.begin())) << capture.m_iISO;
    }
}

TEST(RetinexMap, FlatAndTinyPicturesHaveAnEvenMap) {
    // The single column and the level 0 are the edge cases here: there is nothing to compare
    // across, and black has no finite logarithm.
    for (FSize size : {FSize(70, 50), FSize(3, 2), FSize(1, 5)})
        for (double level : {0.0, 900.0, 1e9}) {
            const auto image = Paint<FPixelClassFlt32RGB>(size.GetCols(), size.GetRows(), Flat{level});
            Map map(size.GetCols(), size.GetRows());
            MEM_INFO none;
            GenerateRetinexLogGain(image, map, {}, none, nullptr);
            const auto [low, high] = std::minmax_element(map.begin(), map.end());
            // The map has to be even, not zero; a spread of up to 40 passes.
            EXPECT_LE(*high - *low, 40) << size.GetCols() << ", " << level;
        }
}

TEST(RetinexMap, SuggestsAStrengthForHighContrastInGoodLight) {
    const auto image = Paint<FPixelClassFlt32RGB>(256, 96, TwoHalves);
    struct {
        RetinexCapture capture;
        bool cancelled;
        // Each later case changes one thing in the first: 400 lowers the strength to 0.2, 800 or a
        // first field of 1 brings it to 0, and so does cancelling.
        double strength;
    } const cases[] = {{{0.001, 8, 100, 0}, false, 0.3},
                       {{0.001, 8, 400, 0}, false, 0.2},
                       {{0.001, 8, 800, 0}, false, 0},
                       {{1, 8, 100, 0}, false, 0},
                       {{0.001, 8, 100, 0}, true, 0}};
    for (const auto& c : cases) {
        Map map(256, 96);
        MEM_INFO none;
        // Set before the call, so a cancelled run must report 0 even for a picture that would
        // otherwise get 0.3.
        const std::atomic<bool> cancel = c.cancelled;
        EXPECT_EQ(GenerateRetinexLogGain(image, map, c.capture, none, &cancel), c.strength) << (&c - cases);
    }
}
