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
    for (const auto& c : cases) {
        const auto image = Paint<FPixelClass48RGB>(90, 60, Noise(c.low, c.high));
        Zt7StageAutoProcParams params;
        params.m_usColorMode = "Landscape";
        params.m_rcAnalysis = {0, 0, image.GetCols(), image.GetRows()};
        ComposedTones tones;
        const AutoAdjustValues single = SetUpAutoAdjustParams(image, params, tones);
        ExpectFinite(single);
        EXPECT_GE(single.m_dExposure * c.exposure, std::abs(c.exposure) * 0.5) << c.high;
        EXPECT_EQ(single.m_dSharpness, 0.5);

        params.m_bComposed = true;
        ExpectFinite(SetUpAutoAdjustParams(image, params, tones));
        EXPECT_EQ(tones.m_dBlackLevel, 0);
        EXPECT_GE(tones.m_dWhiteLevel, 1);
        EXPECT_GE(tones.m_dRange, 16384);
    }
}

TEST(AutoAdjustValues, BringAPickedPointToAMidGrey) {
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
        EXPECT_GT(exposureAt(PictureOffset{0.2f, 0.5f}), exposureAt({})) << composed;
        EXPECT_GT(exposureAt({}), exposureAt(PictureOffset{0.8f, 0.5f})) << composed;
    }
}

TEST(AutoAdjustValues, OfKnownPictures) {
    const auto grey = Paint<FPixelClass48RGB>(30, 20, Flat{1024});
    const std::vector<int16_t> levels(80, 1024);
    const AutoAdjustValues single = CalculateAutoAdjustValuesZt7(levels, grey, {0, 0, 30, 20}, std::exp2(10.5f));
    EXPECT_NEAR(single.m_dExposure, 0, 1e-6);
    EXPECT_NEAR(single.m_dContrast, 1.476, 1e-3);
    EXPECT_NEAR(single.m_dShadow, -0.294, 1e-3);
    EXPECT_NEAR(single.m_dHighlight, 0.294, 1e-3);
    EXPECT_NEAR(single.m_dSaturation, 0.168, 1e-3);
    EXPECT_NEAR(single.m_dFillLight, -0.211, 1e-3);

    // Without a brightness given, the brightest channel tells it.
    for (int brightest : {0, 1, 2}) {
        const auto color =
            Paint<FPixelClass48RGB>(30, 20, [=](int, int, int c) { return c == brightest ? 1448 : 700; });
        EXPECT_NEAR(CalculateAutoAdjustValuesZt7(levels, color, {0, 0, 30, 20}, {}).m_dExposure, 0, 1e-3) << brightest;
    }

    ComposedTones tones;
    const AutoAdjustValues composed = CalculateAutoAdjustValuesDRX(levels, FColorFloat32(0.145f * 1024), tones);
    EXPECT_NEAR(composed.m_dExposure, 0, 1e-6);
    EXPECT_NEAR(composed.m_dContrast, 2.807, 1e-3);
    EXPECT_NEAR(composed.m_dHighlight, -0.136, 1e-3);
    EXPECT_NEAR(composed.m_dShadow, -4.293, 1e-3);
    EXPECT_EQ(tones.m_dWhiteLevel, 1024);
    EXPECT_EQ(tones.m_dRange, 16384);
}

TEST(AutoAdjustValues, ExposureFromWhatTheCameraMetered) {
    AutoAdjustParams params;
    params.m_dAESensorMean = 48;         // an exposure value of 5
    params.m_sAESensorAmbient[0] = 56;   // in the middle: 6
    params.m_sAESensorAmbient[76] = 64;  // in the last corner: 7
    params.m_dEstimatedISOFlashAmbient = 8, params.m_dEstimatedISODiffEV = 3;
    params.m_dEVCompMin = -2, params.m_dEVCompMax = 2;
    struct {
        double capture, compensation;
        MeteredPicture picture;
        double exposure;
    } const cases[] = {{7, 0, {}, 2},
                       {7, 1, {}, 2},
                       {7, 3, {}, 3},  // one more than it may
                       {7, 0, {0.5f, 0.5f, 0.2f, 0.1f}, 2},
                       {7, 0, {1, 1, 0.2f, 0.2f}, 0},
                       {7, 0, {1.01f, 0.5f, 0.2f, 0.1f}, 2},  // outside the frame
                       {7, 0, {0.5f, 0.5f, 0.2f}, 1},         // of the point, the reading alone
                       {9, 0, {-1, -1, 0.09f}, 1},            // a flash
                       {9, 0, {-1, -1, 0}, 0}};
    for (const auto& c : cases) {
        params.m_dCaptureEV = c.capture, params.m_dExpEstimate = c.compensation;
        EXPECT_NEAR(CalculateAutoAdjustValues(params, c.picture, false), c.exposure, 1e-6) << (&c - cases);
    }
    // By one reading: at an exposure value of 6 the capture of 9 is no flash, at 5 it is. Points outside count as none.
    params.m_dExpEstimate = 0;
    EXPECT_NEAR(CalculateAutoAdjustValues(params, 0.5f, 0.5f, false), 3, 1e-6);
    for (float outside : {-1.f, 1.01f, 50.f}) EXPECT_EQ(CalculateAutoAdjustValues(params, outside, 0.5f, false), 0);
    params.m_dCaptureEV = -1;
    EXPECT_NEAR(CalculateAutoAdjustValues(params, 1, 1, false), -8, 1e-6);
    EXPECT_NEAR(CalculateAutoAdjustValues(params, {1, 1, 0.2f, 0.2f}, false), 8, 1e-6);
    // The other sliders follow from the picture's levels, its middle at 0.4.
    params.m_dCaptureEV = 7, params.m_dExpEstimate = 0, params.m_dWhiteLevel = 14000;
    std::vector<int16_t> levels(80, 819);
    levels[79] = 2 * 819;
    ComposedTones tones;
    const AutoAdjustValues values = CalculateAutoAdjustValues(params, {}, false, levels, tones);
    EXPECT_NEAR(values.m_dExposure, 2, 1e-6);
    EXPECT_NEAR(values.m_dContrast, std::log2(7), 1e-6);
    EXPECT_NEAR(values.m_dHighlight, std::log2(2.25), 1e-6);
    EXPECT_NEAR(values.m_dShadow, 3, 1e-6);
    EXPECT_NEAR(tones.m_dRange, 14000 / 4 * 0.4, 1e-6);
    // By the table, readings are rounded to hundredths: 65 is 0.13.
    params.m_dAESensorMean = 65, params.m_dCaptureEV = 0.13, params.m_dExpEstimate = 0;
    params.m_dEstimatedISOFlashAmbient = -9;
    EXPECT_NEAR(CalculateAutoAdjustValues(params, {}, true), 0, 1e-6);
}
