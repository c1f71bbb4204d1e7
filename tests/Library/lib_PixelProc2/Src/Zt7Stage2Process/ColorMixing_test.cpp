/*
 * Checks that XDoColorMixing replaces each pixel in place by a grey: the weighted sum of its
 * channels divided by the sum of the weights, held within 16 bits.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(ColorMixing, MakesGreysOfWeightedChannels) {
    constexpr FColorFloat kOnlyBlue(0, 0, 1);
    // Weights 2, 1, 1 give (200 + 200 + 400) / 4 = 200. Weights that are all 0 fall back to the
    // plain mean, and 1002.9 is cut to 1002.
    struct {
        FColorFloat weights;
        FColorInt color;
        int grey;
    } const cases[] = {{{1, 0, 0}, {100, 200, 300}, 100},         {kOnlyBlue, {1, 2, 65535}, 65535},
                       {{0, 0, 0}, {90, 120, 150}, 120},          {{2, 1, 1}, {100, 200, 400}, 200},
                       {{-1, 1, 1}, {60000, 100, 100}, 0},        {{-1, 1, 1}, {0, 60000, 60000}, 65535},
                       {{0.3, 0.6, 0.1}, {1000, 1005, 999}, 1002}};
    for (const auto& c : cases) {
        Picture<FPixelClass48RGB> picture(5, 3);
        std::fill(picture.begin(), picture.end(), [&] {
            FPixelClass48RGB p;
            return p = c.color;
        }());
        XDoColorMixing(picture, c.weights);
        for (const FPixelClass48RGB& pixel : picture)
            ASSERT_EQ(FColorInt(pixel), FColorInt(c.grey)) << c.weights.r << ", " << c.weights.g << ", " << c.weights.b;
    }
}
