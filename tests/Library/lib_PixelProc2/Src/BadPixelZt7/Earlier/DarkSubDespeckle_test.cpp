/*
 * Plants hot pixels in a flat picture of 100, despeckles it into a target filled with 7 and
 * compares that with a hand-made expectation, once for three floats per pixel and once for one.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/DarkSubDespeckle.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// A block of 2 x 2 hot pixels goes; of 3 x 3 the middle and the edges stay, and the corners go.
TEST(DarkSubDespeckle, RemovesSpecksOfUpToFourPixels) {
    auto check = [](auto source, auto target, auto hot) {
        // The index runs row by row through columns 8 to 10 and rows 2 to 4, so 0, 2, 6 and 8 are
        // the corners.
        for (int i = 0; i < 9; ++i) hot(*source.PixelAt(8 + i % 3, 2 + i / 3));
        for (int i = 0; i < 4; ++i) hot(*source.PixelAt(2 + i % 2, 2 + i / 2));
        hot(*source.PixelAt(0, 4));
        auto expected = Paint<std::remove_reference_t<decltype(*source.begin())>>(13, 7, Flat{100});
        for (int i : {1, 3, 4, 5, 7}) hot(*expected.PixelAt(8 + i % 3, 2 + i / 3));
        DarkSubDespeckle(target, source);
        for (int y = 0; y < 7; ++y)
            for (int x = 0; x < 13; ++x) {
                // The outermost pixels of the target are not written and keep their 7, even at the
                // hot pixel (0, 4).
                const bool edge = x == 0 || y == 0 || x == 12 || y == 6;
                const auto &pixel = *target.PixelAt(x, y), &whole = *expected.PixelAt(x, y);
                // Reads the first float of a pixel, which is red in the colour picture, the
                // channel made hot.
                EXPECT_EQ(reinterpret_cast<const float&>(pixel), edge ? 7 : reinterpret_cast<const float&>(whole))
                    << x << " " << y;
            }
    };
    check(Paint<FPixelClassFlt32RGB>(13, 7, Flat{100}), Paint<FPixelClassFlt32RGB>(13, 7, Flat{7}),
          [](auto& pixel) { pixel.r = 5000; });
    check(Paint<FPixelClassFlt32Mono>(13, 7, Flat{100}), Paint<FPixelClassFlt32Mono>(13, 7, Flat{7}),
          [](auto& pixel) { pixel = 5000; });
}

}  // namespace
}  // namespace FPixelProc2
