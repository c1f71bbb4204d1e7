/*
 * Turns a noisy picture into YUV and back on several rows, in place, with a second picture as the
 * reference. The way forward has to equal the formula to the last bit, the way back only to half a
 * unit.
 */
#include "Library/lib_PixelProc2/Src/Color/Earlier/YuvConversion.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "tests/kit/Pictures.h"

TEST(YuvConversion, ConvertsRowsInPlaceAndBack) {
    // Both calls must draw the same noise, since the conversion overwrites the only other copy.
    auto before = Paint<FPixelClassFlt32RGB>(37, 9, Noise(-100, 16383));
    auto picture = Paint<FPixelClassFlt32RGB>(37, 9, Noise(-100, 16383));
    DoThreadedPix(XDoRGB2YUV, nullptr, &picture, 9, nullptr, 3);
    for (int i = 0; i < 37 * 9; ++i) {
        double r = before.begin()[i].r, g = before.begin()[i].g, b = before.begin()[i].b;
        FColorFloat32 yuv = picture.begin()[i];
        ASSERT_EQ(yuv.r, static_cast<float>(0.299 * r + 0.587 * g + 0.114 * b));
        ASSERT_EQ(yuv.g, static_cast<float>(-0.14713 * r - 0.28886 * g + 0.436 * b));
        ASSERT_EQ(yuv.b, static_cast<float>(0.615 * r - 0.51499 * g - 0.10001 * b));
    }
    DoThreadedPix(XDoYUV2RGB, nullptr, &picture, 9, nullptr, 3);
    for (int i = 0; i < 37 * 9; ++i) {
        ASSERT_NEAR(picture.begin()[i].r, before.begin()[i].r, 0.5);
        ASSERT_NEAR(picture.begin()[i].g, before.begin()[i].g, 0.5);
        ASSERT_NEAR(picture.begin()[i].b, before.begin()[i].b, 0.5);
    }
}
