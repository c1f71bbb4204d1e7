#include "Library/lib_PixelProc2/Src/Parameters/StageSettings.h"

#include <gtest/gtest.h>

#include <cfloat>

#include "tests/kit/Calibration.h"

namespace {

TEST(StageSettings, StepsOfTheSliders) {
    const struct {
        double amount;
        int noise, residual;
    } cases[] = {{0, 0, 0}, {0.5, 2, 3}, {0.6, 2, 3}, {1 / 6.0, 0, 1}, {1, 4, 6}, {1.7, 4, 6}, {-1, 0, 0}};
    for (auto [amount, noise, residual] : cases) {
        EXPECT_EQ(NoiseStep(amount), noise) << amount;
        EXPECT_EQ(ResidualStep(amount), residual) << amount;
    }
}

TEST(StageSettings, TheLastOfStage1) {
    const double frames[] = {2, FLT_MAX, 8, FLT_MAX};
    const struct {
        float score;
        uint32_t reduction;
        bool composed;
        FColorFloat digitalGain;
        float red;  // weighting factor
        double mean;
    } cases[] = {{160000, 1, false, FColorFloat(1), 1, 1},
                 {160001, 3, true, {1, 1, 2}, 1, 4},
                 {0, 0, false, {1, 1, 1.0000001}, 0.6f, 1}};
    for (const auto& [value, reduction, composed, digitalGain, red, mean] : cases) {
        Zt7Stage1ProcParams params;
        EXPECT_DOUBLE_EQ(SetParameterStage1(params, {value, 0.25f}, reduction, composed, frames, digitalGain), mean);
        EXPECT_EQ(params.m_bLongExposure, value > 160000);
        EXPECT_EQ(params.m_fLongExposureStrength, value > 160000 ? 0.25f : 1);
        EXPECT_EQ(params.m_uiISOReduction, std::max(1u, reduction));
        EXPECT_EQ(params.m_bComposed, composed);
        EXPECT_EQ(params.m_cfUnitColor.r, red);
    }
}

TEST(StageSettings, SaturationGoesByTheSensor) {
    EXPECT_EQ(SaturationThreshold(kPellionProfile, 22, false), 13000);
    EXPECT_EQ(SaturationThreshold(kPellionProfile, 22, true), 9000);
    EXPECT_EQ(SaturationThreshold(kPellionProfile, 23, false), 9000);
    EXPECT_EQ(SaturationThreshold(kCorvelProfile, 24, false), 9000);
}

TEST(StageSettings, ColorsOfStage2LoseTheISOGain) {
    FPixelProc2::ProcessingParams capture;
    capture.m_fISOGain = 4;
    capture.m_NoiseParams.m_fPGAGain = 2;
    const FColorMatrix colors = {4, 0, 0, 0, 8, 0, 0, 0, 12};
    for (bool composed : {false, true}) {
        const Zt7Stage2ProcParams params = Stage2ParamsOf(capture, colors, composed);
        EXPECT_EQ(params.m_mtxColor, FColorMatrix(1, 0, 0, 0, 2, 0, 0, 0, 3));
        EXPECT_EQ(params.m_ISOGain, composed ? 1 : 4);
        EXPECT_EQ(params.m_fRequestValue, composed ? 1 : 2);
    }
}

TEST(StageSettings, StrengthsOfStage2B) {
    struct Case {
        void (*set)(Zt7Stage2BProcParams&, int);
        EImageSize size;
        int level;
        float gain;
        uint32_t reduction;
        bool monochrome;
        float luma, scaling, power, residual;
    };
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
        Zt7Stage2BProcParams params;
        params.m_eImageSize = c.size;
        params.m_fISOGain = c.gain;
        params.m_uiISOReduction = c.reduction;
        params.m_bBnW = c.monochrome;
        c.set(params, c.level);
        const long at = &c - cases;
        EXPECT_EQ(params.m_fLumaNRstrength, c.luma) << at;
        EXPECT_EQ(params.m_fNoiseScaling, c.scaling) << at;
        EXPECT_EQ(params.m_fResidualPower, c.power) << at;
        EXPECT_FLOAT_EQ(params.m_fResidualLevel, c.residual) << at;
    }
}

TEST(StageSettings, ResidualSlider) {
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
    for (const auto& [composed, monochrome, reduction, gain, mode, level, value] : cases) {
        Zt7Stage2BProcParams params;
        params.m_bComposed = composed;
        params.m_bBnW = monochrome;
        params.m_uiISOReduction = reduction;
        params.m_fISOGain = gain;
        params.m_usColorMode = mode;
        SetParameterResidualSlider(params, level);
        EXPECT_FLOAT_EQ(params.m_fResidualSlider, value) << mode << level << composed << monochrome;
    }
}

TEST(StageSettings, ChromaticAberration) {
    Calibration camera;
    camera.Put<int32_t>("ActiveImageArea", {0, 0, 99, 49});
    // Halves the red scale, as a lens with a strong aberration would.
    PrepareCACorrection prepare = [](const FRect& area, float& red, float&, const FPixelProc2::LensDetails&,
                                     FPixelProc2::CACorrectionData&) {
        red /= 2;
        return static_cast<float>(area.GetRight());
    };
    const struct {
        bool on, automatic, monochrome;
        uint32_t lensMode;
        PrepareCACorrection prepare;
        bool enabled, stillAutomatic;
        float scale, red;
    } cases[] = {
        {true, true, false, 0, prepare, true, true, 0.5f, 0.5f}, {true, true, false, 1, prepare, true, false, 1, 2},
        {true, false, false, 0, prepare, true, false, 1, 2},     {false, false, false, 0, prepare, false, false, 1, 4},
        {true, false, true, 0, prepare, false, false, 1, 4},     {true, false, false, 0, nullptr, false, false, 1, 4}};
    for (const auto& c : cases) {
        FPixelProc2::LensDetails lens;
        lens.m_uiMode = c.lensMode;
        const FPixelProc2::CACorrectionData ca =
            SetCAParameter(camera, {c.on, c.automatic, 1, 4, 3}, lens, c.monochrome, c.prepare);
        const long at = &c - cases;
        EXPECT_EQ(ca.m_bEnabled, c.enabled) << at;
        EXPECT_EQ(ca.m_bAutomatic, c.stillAutomatic) << at;
        EXPECT_EQ(ca.m_fScale, c.scale) << at;
        EXPECT_EQ(ca.m_fRedScale, c.red) << at;
        EXPECT_EQ(ca.m_fBlueScale, 3) << at;
        EXPECT_EQ(ca.m_fEstimate, c.enabled ? 100 : 0) << at;
    }
}

}  // namespace
