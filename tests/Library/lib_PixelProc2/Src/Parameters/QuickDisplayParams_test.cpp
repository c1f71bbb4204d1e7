#include "Library/lib_PixelProc2/Src/Parameters/QuickDisplayParams.h"

#include <gtest/gtest.h>

#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

namespace {

TEST(QuickDisplayParams, AllStagesAtOnce) {
    Calibration camera;
    camera.List("WhiteBalanceGains", {{"Auto", "A"}, {"Sunlight", "S"}}).Put<uint8_t>("WhiteBalance", {3});
    camera.Put<float>("CaptureShutter", {320e6f});
    camera.List("ColorModeContrastCompensations", {{"Vivid", "More"}}).Put<float>("More", {0.25f});
    FPixelProc2::ProcessingParams capture;
    capture.m_fISOGain = 2;
    capture.m_cfWBGains = {2, 1, 3};
    capture.m_NoiseParams.m_fNoiseScaling = 2.6f;
    capture.m_NoiseParams.m_fPGAGain = 8;
    capture.m_mtxWBColorCorrection = {2, 2, 2, 2, 2, 2, 2, 2, 2};
    for (bool composed : {false, true}) {
        QuickDisplaySettings settings;
        settings.m_usWBName = "Daylight";
        settings.m_usColorModeName = "Vivid";
        settings.m_uiCameraType = 23;
        settings.m_bComposed = composed;
        settings.m_fHighlightBlend = 0.5f;
        const QuickDisplayParams params = GetParamForQuickDis(settings, capture, camera, nullptr);
        EXPECT_TRUE(params.m_usWBDeveloped == "Sunlight");
        EXPECT_TRUE(params.m_usWBShooting == "Shade");
        EXPECT_EQ(params.m_dContrastCompensation, 0.25);
        EXPECT_EQ(params.m_Stage1.m_fBFNoiseScaling[0], 0.05f);
        EXPECT_EQ(params.m_Stage1.m_NoiseParams.m_iISO, 200);
        EXPECT_EQ(params.m_Stage1.m_NoiseParams.m_fPGAGain, 1);
        EXPECT_TRUE(params.m_Stage1.m_bLongExposure);
        EXPECT_EQ(params.m_Stage1.m_fLongExposureStrength, 0);
        EXPECT_EQ(params.m_Stage1.m_bMultiFrame, composed);
        EXPECT_EQ(params.m_Stage2.m_mtxColor.m[4], 1);
        EXPECT_EQ(params.m_Stage2.m_cfWhiteBalanceGains, capture.m_cfWBGains);
        EXPECT_EQ(params.m_Stage2.m_fHighlightBlend, composed ? 0 : 0.5f);
        EXPECT_EQ(params.m_Stage2.m_uiFrames, 1u);
        EXPECT_FALSE(params.m_Stage2.m_CACorrection.m_bEnabled);
        EXPECT_EQ(params.m_cfOutputGains, FColorFloat(1));
    }
}

TEST(QuickDisplayParams, GrayBalanceKeepsTheBrightness) {
    const struct {
        const char* what;
        double value;
        FColorFloat32 gains, balanced;
    } cases[] = {{"grey", 60000, {2, 1, 1}, {2 / 1.3f, 1 / 1.3f, 1 / 1.3f}},
                 {"neutral", 500, {1, 1, 1}, {1, 1, 1}},
                 {"black", 0, {2, 1, 1}, {2, 1, 1}}};
    for (const auto& [what, value, gains, balanced] : cases) {
        FColorFloat32 result = gains;
        AdjustGrayBalanceGainsStage4QD(Paint<FPixelClass48RGB>(301, 203, Flat{value}), result);
        EXPECT_FLOAT_EQ(result.r, balanced.r) << what;
        EXPECT_FLOAT_EQ(result.b, balanced.b) << what;
    }
    // Red and green of 100, blue of 40: 85 + 6 before, 170 + 6 after.
    FColorFloat32 result = {2, 2, 1};
    AdjustGrayBalanceGainsStage4QD(
        Paint<FPixelClass48SRGB>(5, 3, [](int, int, int channel) { return channel == 2 ? 40.0 : 100.0; }), result);
    EXPECT_FLOAT_EQ(result.b, 91 / 176.f);
}

}  // namespace
