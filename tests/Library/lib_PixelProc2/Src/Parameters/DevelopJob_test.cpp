/*
 * Tests the level from which a job takes samples as saturated. It is 13000 only for camera type 22
 * with a picture that isn't composed; a composed picture or a newer camera type lowers it to 9000.
 */
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"

#include <gtest/gtest.h>

namespace {

TEST(DevelopJob, SaturationGoesByTheSensor) {
    const struct {
        const SensorProfile& profile;
        uint16_t cameraType;
        bool composed;
        float level;
    } cases[] = {{kPellionProfile, 22, false, 13000},
                 {kPellionProfile, 22, true, 9000},
                 {kPellionProfile, 23, false, 9000},
                 {kCorvelProfile, 24, false, 9000}};
    for (const auto& c : cases) {
        DevelopJob job;
        job.m_pProfile = &c.profile;
        job.m_Settings.m_uiCameraType = c.cameraType;
        job.m_Settings.m_bComposed = c.composed;
        EXPECT_EQ(job.GetSaturationLevel(), c.level) << c.cameraType;
    }
}

}  // namespace
