#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

#include <gtest/gtest.h>

#include <cfloat>

namespace {

TEST(Stage1Settings, TheLastOfStage1) {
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

}  // namespace
