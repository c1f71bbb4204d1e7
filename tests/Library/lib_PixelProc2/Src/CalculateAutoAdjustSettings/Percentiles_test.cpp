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

    // Each column has another brightest channel, 300 above the darkest and 150 above the third. Without a margin of 1,
    // the outermost rows and columns would count.
    const auto colorful = Paint<FPixelClass48SRGB>(
        10, 4, [](int x, int y, int c) { return -1100 + 100 * x + 1000 * y + 150 * ((x + c) % 3); });
    BrightestChannels brightest;
    EXPECT_EQ(CalcHist(colorful, {0, 0, 10, 4}, shares, 1, &brightest), (Values{450, 850, 1850}));
    EXPECT_EQ(brightest.m_aPercentiles, (Values{600, 1000, 2000}));
    EXPECT_EQ(brightest.m_Most, FColorInt(2000, 1900, 1850));
}
