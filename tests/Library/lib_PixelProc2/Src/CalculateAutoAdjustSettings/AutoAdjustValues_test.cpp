/*
 * Checks the proposed adjustments at three levels: signs and bounds for noisy pictures, the
 * influence of a picked point, and exact figures for flat input. The first two go through
 * SetUpAutoAdjustParams, once for a single picture and once composed, where tones are filled in as
 * well; the last calls the two calculations behind the sliders directly.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

void ExpectFinite(const AutoAdjustValues& v) {
    for (double value : {v.m_dExposure, v.m_dContrast, v.m_dHighlight, v.m_dShadow, v.m_dSaturation, v.m_dFillLight})
        EXPECT_TRUE(std::isfinite(value));
}

}  // namespace

TEST(AutoAdjustValues, BringPicturesToAMidGrey) {
    struct {
        double low, high;
        int exposure;  // its sign
    } const cases[] = {{0, 0, 1}, {20, 600, 1}, {6000, 16383, -1}, {65535, 65535, 0}};
    // From black to full white: dark pictures must be raised and bright ones lowered, by half a
    // step at least.
    for (const auto& c : cases) {
        const auto image = Paint<FPixelClass48RGB>(90, 60, Noise(c.low, c.high));
        Zt7StageAutoProcParams params;
        params.m_usColorMode = "Landscape";
        params.m_rcAnalysis = {0, 0, image.GetCols(), image.GetRows()};
        ComposedTones tones;
        const AutoAdjustValues single = SetUpAutoAdjustParams(image, params, tones);
        ExpectFinite(single);
        // Multiplying by the expected sign turns both directions into one comparison: -0.8 for a
        // bright picture becomes 0.8. With a sign of 0 any finite exposure passes.
        EXPECT_GE(single.m_dExposure * c.exposure, std::abs(c.exposure) * 0.5) << c.high;
        EXPECT_EQ(single.m_dSharpness, 0.5);

        params.m_bComposed = true;
        ExpectFinite(SetUpAutoAdjustParams(image, params, tones));
        EXPECT_EQ(tones.m_dBlackLevel, 0);
        // Holds for the black picture too, whose own white would be 0.
        EXPECT_GE(tones.m_dWhiteLevel, 1);
        EXPECT_GE(tones.m_dRange, 16384);
    }
}

TEST(AutoAdjustValues, BringAPickedPointToAMidGrey) {
    // Dark up to column 44 and bright from 45 on: 0.2 of the width falls on column 18, 0.8 on
    // column 72.
    const auto image = Paint<FPixelClass48RGB>(90, 60, [](int x, int, int) { return x < 45 ? 500 : 2000; });
    Zt7StageAutoProcParams params;
    params.m_rcAnalysis = {0, 0, 90, 60};
    for (bool composed : {false, true}) {
        params.m_bComposed = composed;
        auto exposureAt = [&](std::optional<PictureOffset> point) {
            params.m_Point = point;
            ComposedTones tones;
            return SetUpAutoAdjustParams(image, params, tones).m_dExposure;
        };
        // A dark point asks for more exposure than the whole picture does, and a bright one for
        // less.
        EXPECT_GT(exposureAt(PictureOffset{0.2f, 0.5f}), exposureAt({})) << composed;
        EXPECT_GT(exposureAt({}), exposureAt(PictureOffset{0.8f, 0.5f})) << composed;
    }
}

TEST(AutoAdjustValues, OfKnownPictures) {
    const auto grey = Paint<FPixelClass48RGB>(30, 20, Flat{1024});
    const std::vector<int16_t> levels(80, 1024);
    // A brightness of 2 to the power of 10.5, about 1448.2, is the one that needs no exposure
    // change.
    const AutoAdjustValues single = CalculateAutoAdjustValuesZt7(levels, grey, {0, 0, 30, 20}, std::exp2(10.5f));
    EXPECT_NEAR(single.m_dExposure, 0, 1e-6);
    EXPECT_NEAR(single.m_dContrast, 1.476, 1e-3);
    EXPECT_NEAR(single.m_dShadow, -0.294, 1e-3);
    EXPECT_NEAR(single.m_dHighlight, 0.294, 1e-3);
    EXPECT_NEAR(single.m_dSaturation, 0.168, 1e-3);
    EXPECT_NEAR(single.m_dFillLight, -0.211, 1e-3);

    // Without a brightness given, the brightest channel tells it.
    for (int brightest : {0, 1, 2}) {
        // The nearest whole number to that brightness, in one channel only. The rounding shifts
        // the exposure by about 0.0002, within the tolerance of 1e-3.
        const auto color =
            Paint<FPixelClass48RGB>(30, 20, [=](int, int, int c) { return c == brightest ? 1448 : 700; });
        EXPECT_NEAR(CalculateAutoAdjustValuesZt7(levels, color, {0, 0, 30, 20}, {}).m_dExposure, 0, 1e-3) << brightest;
    }

    ComposedTones tones;
    // Composed pictures have another neutral point: 0.145 times the level of 1024, about 148.5,
    // gives an exposure of 0.
    const AutoAdjustValues composed = CalculateAutoAdjustValuesDRX(levels, FColorFloat32(0.145f * 1024), tones);
    EXPECT_NEAR(composed.m_dExposure, 0, 1e-6);
    EXPECT_NEAR(composed.m_dContrast, 2.807, 1e-3);
    EXPECT_NEAR(composed.m_dHighlight, -0.136, 1e-3);
    EXPECT_NEAR(composed.m_dShadow, -4.293, 1e-3);
    // White follows the highest level, while the range does not go below 16384.
    EXPECT_EQ(tones.m_dWhiteLevel, 1024);
    EXPECT_EQ(tones.m_dRange, 16384);
}
