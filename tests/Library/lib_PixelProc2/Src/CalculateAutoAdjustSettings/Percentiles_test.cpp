#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Percentiles.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(Percentiles, TellBrightnessesByTheirShare) {
    const float shares[] = {0.25f, 0.5f, 1};
    // Column x holds 100 x in each channel.
    const auto ramp = Paint<FPixelClass48RGB>(10, 4, Ramp(0, 100));
    const auto negative = Paint<FPixelClass48SRGB>(10, 4, Ramp(-450, 100));
    const auto bright = Paint<FPixelClass48RGB>(3, 3, Flat{65535});
    using Values = std::vector<int16_t>;
    EXPECT_EQ(CalcHist(ramp, {0, 0, 10, 4}, shares), (Values{200, 400, 900}));
    EXPECT_EQ(CalcHist(ramp, {2, 1, 5, 2}, shares), (Values{200, 300, 500}));
    EXPECT_EQ(CalcHist(negative, {0, 0, 10, 4}, shares), (Values{0, 0, 450}));
    EXPECT_EQ(CalcHist(bright, {0, 0, 3, 3}, shares), (Values{32767, 32767, 32767}));
    EXPECT_EQ(CalcHist(ramp, {7, 3, 5, 1}, shares), (Values{0, 0, 0}));

    // Blue is 200 brighter than red. Without a margin of 1, columns 0 and 9 would count.
    const auto blue = Paint<FPixelClass48SRGB>(10, 4, Ramp(-100, 100, 0, 100));
    BrightestChannels brightest;
    EXPECT_EQ(CalcHist(blue, {0, 0, 10, 4}, shares, 1, &brightest), (Values{200, 400, 800}));
    EXPECT_EQ(brightest.m_aPercentiles, (Values{300, 500, 900}));
    EXPECT_EQ(brightest.m_Most, FColorInt(700, 800, 900));
}
