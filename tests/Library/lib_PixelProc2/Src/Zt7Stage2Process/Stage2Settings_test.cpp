/*
 * Checks how a job's settings become the parameters of stage 2: colour matrix and gains, the place
 * of a window in the ghost map, and the correction of chromatic aberration. The fixture fills one
 * job with round numbers, and each test changes single fields and asks again. The job holds
 * pointers to camera and record, which therefore live beside it in the fixture.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/kit/Calibration.h"

namespace {

class Stage2Settings : public testing::Test {
protected:
    Stage2Settings() {
        job.m_pCambData = &static_cast<const FCamdata&>(camera);
        job.m_pParameters = &record;
        job.m_Geometry.m_rcActive = FRect(0, 0, 6000, 4000);
        job.m_Capture.m_fISOGain = 4;
        job.m_Capture.m_NoiseParams.m_fPGAGain = 2;
        // Divided by the ISO gain of 4 this is 1, 2, 3, the diagonal that the first test expects.
        job.m_Capture.m_mtxWBColorCorrection = FColorMatrix(4, 0, 0, 0, 8, 0, 0, 0, 12);
    }

    Calibration camera;
    tagAdjustmentParameters record = {};
    DevelopJob job;
};

TEST_F(Stage2Settings, ColorsOfStage2LoseTheISOGain) {
    for (bool composed : {false, true}) {
        job.m_Settings.m_bComposed = composed;
        EXPECT_EQ(Stage2ParamsOf(job).m_mtxColor, FColorMatrix(1, 0, 0, 0, 2, 0, 0, 0, 3));
        // A composition reports both gains as 1, though its matrix is still divided by the 4.
        EXPECT_EQ(ISOGainOf(job), composed ? 1 : 4);
        EXPECT_EQ(SensorGainOf(job), composed ? 1 : 2);
    }
}

TEST_F(Stage2Settings, WindowsKnowTheirPlaceAndPreviewsKeepTheirFringes) {
    job.m_Values.m_bCA = true;
    job.m_Geometry.m_szWork = FSize(3000, 2000);
    job.m_Geometry.m_rcHalfWindow = FRect(100, 50, 300, 200);
    RequestSettings& settings = job.m_Settings;
    // kind refers to a flag inside job, so the loop can set it for one case and must clear it
    // again, or the next case would have two kinds.
    const struct {
        bool& kind;
        FRect inGhostMap;
        bool corrected;
    } cases[] = {{settings.m_bLoupeReq, job.m_Geometry.m_rcHalfWindow, true},
                 {settings.m_bZoom, job.m_Geometry.m_rcHalfWindow, true},
                 {settings.m_bQuickDisplay, FRect(0, 0, 3000, 2000), true},
                 {settings.m_bReducedImageProc, FRect(0, 0, 3000, 2000), false}};
    for (const auto& c : cases) {
        c.kind = true;
        const Zt7Stage2ProcParams params = Stage2ParamsOf(job);
        EXPECT_EQ(params.m_rcInGhostMap, c.inGhostMap) << &c - cases;
        EXPECT_EQ(params.m_CACorrection.m_bEnabled, c.corrected) << &c - cases;
        c.kind = false;
    }
    EXPECT_TRUE(Stage2ParamsOf(job).m_rcInGhostMap.IsEmpty());
}

TEST_F(Stage2Settings, ChromaticAberration) {
    // Its fringes are so strong that a scale of 2 would take red from too far away.
    const std::string profile = std::string(13, '\n') + "1" + std::string(4, '\n') + "50 4 9 0.991 0 0 0 1 0 0 0";
    job.m_Values.m_dCAAmount = 2;
    job.m_Values.m_dCARed = 4;
    job.m_Values.m_dCABlue = 3;
    // Only the first case stays automatic: the amount of 2 is held to 1.2 and red follows it. A
    // lens mode of 1 ends the automatic way, and then the given 2 and 4 count as they are.
    const struct {
        bool on, automatic, monochrome;
        uint32_t lensMode;
        bool enabled, stillAutomatic;
        float scale, red;
    } cases[] = {{true, true, false, 0, true, true, 1.2f, 1.2f},
                 {true, true, false, 1, true, false, 2, 4},
                 {true, false, false, 0, true, false, 2, 4},
                 {false, false, false, 0, false, false, 2, 4},
                 {true, false, true, 0, false, false, 2, 4}};
    for (const auto& c : cases) {
        job.m_Values.m_bCA = c.on;
        job.m_Values.m_bCAAuto = c.automatic;
        job.m_Settings.m_bBnW = c.monochrome;
        FPixelProc2::LensDetails lens;
        // The same 50, 4 and 9 open the entry in the profile.
        lens.m_fFocalLength = 50, lens.m_fFNumber = 4, lens.m_fFocusDistance = 9;
        lens.m_uiMode = c.lensMode;
        // Only a pointer is handed over, so profile has to outlive lens.
        lens.m_pProfile = profile.c_str();
        const FPixelProc2::CACorrectionData ca = SetCAParameter(job, lens);
        const long at = &c - cases;
        EXPECT_EQ(ca.m_bEnabled, c.enabled) << at;
        EXPECT_EQ(ca.m_bAutomatic, c.stillAutomatic) << at;
        EXPECT_EQ(ca.m_fScale, c.scale) << at;
        EXPECT_EQ(ca.m_fRedScale, c.red) << at;
        EXPECT_EQ(ca.m_fBlueScale, 3) << at;
        EXPECT_EQ(ca.m_fEstimate > 0, c.enabled) << at;
    }
}

}  // namespace
