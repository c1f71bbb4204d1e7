/*
 * Checks when GenerateSatMap marks a channel as clipped, by raising a chosen number of pixels in a
 * 3 x 3 window from 99 to the level of 100.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/SaturationMap.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(SaturationMap, MostOfThePixelsAroundDecide) {
    const struct {
        const char* what;
        int x, y, red, green;  // how many of the 3 x 3 pixels there clip, counted from the first
        int bits;
    } cases[] = {{"four", 6, 6, 4, 0, 0},
                 {"five", 6, 6, 5, 0, Clipped::Red},
                 {"each channel", 6, 6, 5, 6, Clipped::Red | Clipped::Green},
                 {"highlight pixel", 16, 4, 9, 4, Clipped::Red},
                 {"edge", 0, 6, 9, 4, Clipped::Red}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto image = Paint<FPixelClassFlt32RGB>(20, 10, Flat{99});
        // Counts row by row from the top left, so the pixel itself is number 4: four clipped ones
        // leave it out, five include it.
        for (int i = 0; i < 9; ++i) {
            // For x = 0 the first column of the window lies outside the picture. Red then clips in
            // six pixels and green in two.
            if (c.x + i % 3 == 0) continue;
            FPixelClassFlt32RGB& pixel = *image.PixelAt(c.x - 1 + i % 3, c.y - 1 + i / 3);
            if (i < c.red) pixel.r = 100;
            if (i < c.green) pixel.g = 100;
        }
        Picture<FPixelClass8Mono> saturation(20, 10);
        GenerateSatMap(image, saturation, 100);
        EXPECT_EQ(*saturation.PixelAt(c.x, c.y), c.bits);
        *image.PixelAt(3, 3) = 100;
        GenerateSatMap(image, saturation, 100);
        // None of its eight neighbours clips, yet its own values are enough.
        EXPECT_EQ(*saturation.PixelAt(3, 3), Clipped::All) << "alone";
    }
}
