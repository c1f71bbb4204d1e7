/*
 * Checks how the pixels next to a clipped green one lose their colour, for ordinary gains, for
 * blue as the only guide and for a gain of 0.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightBlooming.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/kit/Pictures.h"

// With gains of 2, 1 and 0.5, (100, 200, 300) is balanced to 200, 200 and 150. Their mean of
// 183.333, divided by the gains again, is the grey beside the clipped pixel. With blue alone the
// grey level is 150. A gain of 0 acts like 1.
TEST(HighlightBlooming, GreysWhatLiesAroundClippedGreen) {
    const struct {
        FColorFloat32 gain;
        bool blueOnly;
        FColorFloat32 beside, corner;  // what becomes of (100, 200, 300)
    } cases[] = {{{2, 1, 0.5f}, false, {91.667f, 183.333f, 366.667f}, {97.917f, 195.833f, 316.667f}},
                 {{2, 1, 0.5f}, true, {75, 150, 300}, {93.75f, 187.5f, 300}},
                 {{0, 1, 1}, false, {200, 200, 200}, {125, 200, 275}}};
    for (const auto& c : cases) {
        auto image = Paint<FPixelClassFlt32RGB>(9, 8, Ramp{100, 0, 0, 100});
        image.PixelAt(4, 4)->g = 7000;  // at ISO 200
        Picture<FPixelClass8Mono> weights(9, 8);
        std::vector<uint8_t> block(256);
        MEM_INFO memory(block.data(), block.size());
        Zt7HighightBloomingCorrection(image, weights, c.gain, 2, c.blueOnly, memory);
        // Full weight to the side, a quarter at the corner, nothing two pixels away. A quarter of
        // the way from 100 to 91.667 is 97.917.
        const struct {
            int x, y, weight;
            FColorFloat32 color;
        } pixels[] = {{3, 4, 255, c.beside}, {5, 5, 64, c.corner}, {2, 4, 0, {100, 200, 300}}};
        for (const auto& p : pixels) {
            EXPECT_EQ(*weights.PixelAt(p.x, p.y), p.weight);
            EXPECT_NEAR(image.PixelAt(p.x, p.y)->r, p.color.r, 0.001);
            EXPECT_NEAR(image.PixelAt(p.x, p.y)->g, p.color.g, 0.001);
            EXPECT_NEAR(image.PixelAt(p.x, p.y)->b, p.color.b, 0.001);
        }
    }
}
