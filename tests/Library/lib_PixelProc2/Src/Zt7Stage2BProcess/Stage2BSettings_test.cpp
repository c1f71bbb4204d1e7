/*
 * Checks how the settings of a DevelopJob turn into the strengths in Zt7Stage2BProcParams. Two
 * tables drive single setters, one for the strengths and one for the residual slider, with a fresh
 * job and fresh params for each row so that no row can lean on another. The last test goes through
 * Stage2BParamsOf, whose results depend on its onGPU argument and which fills in the reduction as
 * well.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

#include <gtest/gtest.h>

namespace {

TEST(Stage2BSettings, StrengthsOfStage2B) {
    struct Case {
        void (*set)(const DevelopJob&, Zt7Stage2BProcParams&);
        EImageSize size;
        int level;
        float gain;
        uint32_t reduction;
        bool monochrome;
        float luma, scaling, power, residual;
    };
    // In the full-size CPU rows without reduction the residual falls with the square of the gain
    // in stops, 16 - 15 * (stops / 6)^2, before the factor of the level: gain 2 takes off 15 / 36,
    // gain 8 is three stops and leaves 12.25. The third and fourth rows differ only in monochrome,
    // which drops one factor of 1.5.
    const Case cases[] = {
        {SetParameterStage2BCPU, IMAGE_SIZE_HI, 1, 2, 1, false, 0.425f, 0.125f, 0.13f, 16 - 15 / 36.f},
        {SetParameterStage2BCPU, IMAGE_SIZE_HI, 2, 2, 1, false, 0.55f, 0.1f, 0.25f, 1.2f * (16 - 15 / 36.f)},
        {SetParameterStage2BCPU, IMAGE_SIZE_HI, 3, 8, 1, false, 0.8f, 0.075f, 0.33f,
         1.5f * 1.5f * (16 - 15 * 9 / 36.f)},
        {SetParameterStage2BCPU, IMAGE_SIZE_HI, 3, 8, 1, true, 0.8f, 0.075f, 0.33f, 1.5f * (16 - 15 * 9 / 36.f)},
        {SetParameterStage2BCPU, IMAGE_SIZE_HI, 4, 8, 2, false, 0.9f, 0.05f, 0.5f, 20},
        {SetParameterStage2BCPU, IMAGE_SIZE_LOW, 2, 1, 1, false, 0.55f, 2, 0.25f, 1.2f * 8},
        {SetParameterStage2BCPU, IMAGE_SIZE_LOW, 2, 8, 2, false, 0.7f, 1, 0.25f, 10},
        {SetParameterStage2BGPU, IMAGE_SIZE_HI, 0, 1, 1, false, 0, 0.2f, 0.05f, 16},
        {SetParameterStage2BGPU, IMAGE_SIZE_HI, 3, 6.4f, 2, false, 0.808f, 1.2f, 0.33f, 15},
        {SetParameterStage2BMXDCPU, IMAGE_SIZE_HI, 3, 8, 1, false, 0.65f, 0.075f, 0.33f, 15}};
    for (const Case& c : cases) {
        DevelopJob job;
        job.m_Settings.m_eImageSize = c.size;
        job.m_Settings.m_bBnW = c.monochrome;
        job.m_Capture.m_fISOGain = c.gain;
        job.m_Geometry.m_uiISOReduction = c.reduction;
        // Levels 0 to 4 are slider positions 0 to 1.
        job.m_Values.m_dLuma = c.level / 4.0;
        Zt7Stage2BProcParams params;
        c.set(job, params);
        // The rows have no names, so the index tells which one failed.
        const long at = &c - cases;
        EXPECT_EQ(params.m_fLumaNRstrength, c.luma) << at;
        EXPECT_EQ(params.m_fNoiseScaling, c.scaling) << at;
        EXPECT_EQ(params.m_fResidualPower, c.power) << at;
        EXPECT_FLOAT_EQ(params.m_fResidualLevel, c.residual) << at;
    }
}

TEST(Stage2BSettings, ResidualSlider) {
    const struct {
        bool composed, monochrome;
        uint32_t reduction;
        float gain;
        const char* mode;
        int level;
        float value;
    } cases[] = {{false, false, 1, 8, "Standard", 3, 0},      {false, false, 1, 8, "Standard", 6, 1.5f},
                 {false, false, 1, 10, "Standard", 4, 0.75f}, {false, false, 1, 1, "Portrait", 4, 0.75f},
                 {false, false, 2, 10, "Portrait", 4, 0.9f},  {false, true, 1, 10, "Standard", 2, 0.2f},
                 {false, true, 1, 1, "Portrait", 4, 0.8f},    {true, false, 2, 1, "Standard", 3, 0.1f},
                 {true, true, 2, 10, "Portrait", 9, 1.5f}};
    // The names bind by position: swapping two fields of the same type in the struct would still
    // compile and mix up the rows.
    for (const auto& [composed, monochrome, reduction, gain, mode, level, value] : cases) {
        DevelopJob job;
        job.m_Settings.m_bComposed = composed;
        job.m_Settings.m_bBnW = monochrome;
        job.m_Settings.m_usColorModeName = mode;
        job.m_Capture.m_fISOGain = gain;
        job.m_Geometry.m_uiISOReduction = reduction;
        // Level 6 is position 1, and level 9 lies beyond it at 1.5.
        job.m_Values.m_dResidual = level / 6.0;
        Zt7Stage2BProcParams params;
        SetParameterResidualSlider(job, params);
        EXPECT_FLOAT_EQ(params.m_fResidualSlider, value) << mode << level << composed << monochrome;
    }
}

TEST(Stage2BSettings, OfAJob) {
    DevelopJob job;
    job.m_Capture.m_fISOGain = 2;
    job.m_Values.m_dLuma = 0.5;
    job.m_Values.m_dResidual = 1;
    job.m_Geometry.m_szWork = FSize(300, 200);
    job.m_Geometry.m_rcReducedKeep = FRect(0, 0, 150, 80);
    const struct {
        bool onGPU, composed;
        float luma, scaling;
    } cases[] = {{false, false, 0.55f, 0.1f}, {true, false, 0.55f, 1}, {true, true, 0.5f, 0.1f}};
    // The job is shared by the three cases, and only its composed flag changes.
    for (const auto& [onGPU, composed, luma, scaling] : cases) {
        job.m_Settings.m_bComposed = composed;
        const Zt7Stage2BProcParams params = Stage2BParamsOf(job, onGPU);
        EXPECT_EQ(params.m_fLumaNRstrength, luma);
        EXPECT_EQ(params.m_fNoiseScaling, scaling);
        EXPECT_EQ(params.m_fResidualSlider, 1.5f);
        // The kept 150 x 80 pixels are 12000 of the 60000 in the work size.
        EXPECT_EQ(params.m_fReduction, 0.2f);
    }
}

}  // namespace
