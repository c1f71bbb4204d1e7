#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Earlier/MeteredExposure.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace FPixelProc2;

TEST(MeteredExposure, FollowsWhatTheCameraMetered) {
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
