/*
 * Runs the removal of highlight pixels on a flat picture with a few pixels changed by hand. Each
 * test starts with fresh pictures from the fixture, but several calls of Remove within a test
 * share them, along with the frame settings. The removal repairs the chroma picture and also
 * writes two maps, one of ghosts and one of saturated highlight pixels.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/Qd23HLPsRemoval.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace {

class Qd23HLPsRemovalTest : public testing::Test {
protected:
    void Remove(const std::atomic<bool>* cancel = nullptr) {
        frame.chromaNoise = FPixelProc2::kChromaNoise;
        frame.blueNoise = FPixelProc2::kBluePlaneNoise;
        std::vector<char> block(50 * 20 * 17 + 1000);
        MEM_INFO memory(block.data(), block.size());
        Qd23HLPsRemoval(chroma, blue, ghosts, saturated, frame, memory, cancel);
    }
    // The map starts out filled with 9, so the ones counted here were written by the removal.
    int CountSaturated() const { return static_cast<int>(std::count(saturated.begin(), saturated.end(), 1)); }

    HighlightPixelFrame frame;
    Picture<FPixelClassFlt32RGB> chroma = Paint<FPixelClassFlt32RGB>(50, 20, Flat{1000});
    Picture<FPixelClassFlt32Mono> blue = Paint<FPixelClassFlt32Mono>(100, 40, Flat{1000});
    Picture<FPixelClass8Mono> ghosts = Paint<FPixelClass8Mono>(50, 20, Flat{9});
    Picture<FPixelClass8Mono> saturated = Paint<FPixelClass8Mono>(50, 20, Flat{9});
};

TEST_F(Qd23HLPsRemovalTest, HighlightPixelsTakeTheirNeighboursLevel) {
    // A removal cancelled beforehand must leave the bright pixel at 3000. The same call without
    // the flag then brings it down to 1000.
    const std::atomic<bool> cancel = true;
    for (bool lowRes : {false, true}) {
        frame.lowRes = lowRes;
        chroma.PixelAt(16, 4)->r = 3000;
        chroma.PixelAt(17, 4)->g = 3000;  // no highlight pixel
        Remove(&cancel);
        EXPECT_EQ(chroma.PixelAt(16, 4)->r, 3000);
        Remove();
        EXPECT_EQ(chroma.PixelAt(16, 4)->r, 1000);
        EXPECT_EQ(chroma.PixelAt(17, 4)->g, 3000);
        EXPECT_EQ(CountSaturated(), 0);
    }
}

// A pixel as bright as a full sample marks its surroundings; what stays marked are the highlight pixels among them.
TEST_F(Qd23HLPsRemovalTest, SaturatedHighlightPixelsAreMarked) {
    // With a gain of 2, a full sample is 14300 / 2 = 7150. The 7149 set below is one short and
    // marks nothing.
    frame.gain = 2;
    chroma.PixelAt(15, 5)->b = 7150;
    chroma.PixelAt(33, 9)->g = 7149;
    Remove();
    EXPECT_EQ(CountSaturated(), 1);
    // The bright pixel (15, 5) isn't marked itself, but its neighbour on the grid of highlight
    // pixels, (16, 4), is.
    EXPECT_EQ(*saturated.PixelAt(16, 4), 1);
    frame.noSaturation = true;
    // The map still holds the mark of the first run, so a count of 0 shows that it is cleared each
    // time.
    Remove();
    EXPECT_EQ(CountSaturated(), 0);
}

TEST_F(Qd23HLPsRemovalTest, GhostsOfComposedFramesGather) {
    // With number 2, a ghost already in the map survives. With number 1, the map starts afresh and
    // the 253 disappears.
    for (uint16_t number : {2, 1}) {
        frame.composed = number;
        *ghosts.PixelAt(7, 7) = 253;
        Remove();
        EXPECT_EQ(*ghosts.PixelAt(7, 7) == 253, number == 2);
    }
}

}  // namespace
