/*
 * Sets up three jobs on one simulated camera and checks the stage 1 parameters derived from them:
 * whether the long exposure strength is on, the level value and the red weighting factor.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

#include <gtest/gtest.h>

#include "tests/kit/Calibration.h"

namespace {

// Exposures of more than 160 seconds are long ones; a series of frames adds a quarter of a second.
TEST(Stage1Settings, FollowTheExposureAndTheSensor) {
    // The shutter is set to exactly 160 seconds, so one frame is not yet long, while two come to
    // 160.25. The third job also has two frames but is a reduced one, and expects no strength. Its
    // blue gain is only a hair above 1.
    const struct {
        uint16_t frames;
        bool reduced, composed;
        FColorFloat digitalGain;
        bool longExposure;
        float red;  // weighting factor
    } cases[] = {{1, false, false, FColorFloat(1), false, 1},
                 {2, false, true, {1, 1, 2}, true, 1},
                 {2, true, false, {1, 1, 1.0000001}, false, 0.6f}};
    Calibration camera;
    camera.Put<float>("CaptureShutter", {160e6f}).Put<float>("SensorTemperature", {0});
    for (const auto& [frames, reduced, composed, digitalGain, longExposure, red] : cases) {
        tagAdjustmentParameters record{};
        record.usBurstIndex = frames;
        DevelopJob job;
        // The job only points to the camera and the record, so both have to live until the
        // parameters are set.
        job.m_pCambData = &static_cast<const FCamdata&>(camera);
        job.m_pParameters = &record;
        job.m_Settings.m_bReducedImageProc = reduced;
        job.m_Settings.m_bComposed = composed;
        job.m_Capture.m_NoiseParams.m_fNoiseScaling = 3;
        job.m_Capture.m_cfDigitalISOGain = digitalGain;
        const Zt7Stage1ProcParams params = SetParameterStage1(job);
        EXPECT_EQ(params.m_Score.m_fStrength > 0, longExposure) << frames;
        EXPECT_EQ(params.m_Score.m_fLevelValue, 0.75f);
        EXPECT_EQ(params.m_cfUnitColor.r, red) << frames;
    }
}

}  // namespace
