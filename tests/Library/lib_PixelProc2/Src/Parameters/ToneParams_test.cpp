/*
 * Builds a Calibration, has SetUpToneParamsZt6 derive the tone curve from it and compares the
 * resulting fields. The last argument picks the branch: false for colour modes, true for
 * monochrome. Colour modes take their steepness from the mode number, whatever the calibration
 * says, while monochrome ones read a row of TCColorModeSettings and fall back to defaults when the
 * table can't be used.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ToneParams.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Calibration.h"

namespace {

using FPixelProc2::ToneParams;

TEST(ToneParams, ColorModesHaveFixedCurves) {
    Calibration camera;
    // The steepness of 9 must be ignored, as the mode decides it, whereas the shadow sensitivity
    // of 5 must come through.
    camera.Put<float>("TCFSteepness", {9}).Put<float>("SliderShadowsSensitivity", {5});
    const struct {
        uint32_t mode;
        double steepness, steepness2;
    } cases[] = {{4, 3.55, 1.6}, {12, 3.5, 1.9}, {99, 3, 1.4}};
    for (const auto& [mode, steepness, steepness2] : cases) {
        const ToneParams tone = SetUpToneParamsZt6(camera, mode, false);
        EXPECT_EQ(tone.m_fTCFSteepness, steepness) << mode;
        EXPECT_EQ(tone.m_fTCFSteepness2, steepness2) << mode;
        EXPECT_EQ(tone.m_fTCFEnd, 2.85) << mode;
        EXPECT_EQ(tone.m_fTCScale, 1) << mode;
        EXPECT_DOUBLE_EQ(tone.m_fDecodeGamma, 0.45) << mode;
        EXPECT_EQ(tone.m_fSliderShadowsSensitivity, 5) << mode;
        EXPECT_EQ(tone.m_fSliderContrastSensitivity, 2) << mode;
    }
}

TEST(ToneParams, MonochromeCurvesAreCalibrated) {
    // Two rows of seven, with scale first, start second and break sixth: mode 1 reads 1.5, -2 and
    // 0.125 from the second row. Mode 9 has no row and gets the first.
    const std::vector<float> table = {1.25f, -1, 2, 4, 0.5f, 0.25f, 3, 1.5f, -2, 3, 5, 0.5f, 0.125f, 2};
    std::vector<float> unused = table;
    // Element 7 opens the second row. An 8 there rules out the whole table, so even mode 0, whose
    // own row is unchanged, gets the default scale of 1.
    unused[7] = 8;
    const struct {
        const char* what;
        std::vector<uint32_t> sizes;
        std::vector<float> table;
        uint32_t mode;
        double scale, start, breakAt;
    } cases[] = {{"a row", {2, 7}, table, 1, 1.5, -2, 0.125},
                 {"no such row", {2, 7}, table, 9, 1.25, -1, 0.25},
                 {"not in use", {2, 7}, unused, 0, 1, -1.17, 0.1},
                 {"no rows", {0, 7}, {}, 0, 1, -1.17, 0.1}};
    for (const auto& [what, sizes, values, mode, scale, start, breakAt] : cases) {
        Calibration camera;
        camera.Put<float>("TCColorModeSettings", sizes, values).Put<float>("TCDarkMax", {0.5f});
        const ToneParams tone = SetUpToneParamsZt6(camera, mode, true);
        EXPECT_EQ(tone.m_fTCScale, scale) << what;
        EXPECT_EQ(tone.m_fTCFStart, start) << what;
        EXPECT_EQ(tone.m_fTCBreak, breakAt) << what;
        EXPECT_EQ(tone.m_fTCDarkMax, 0.5) << what;
        EXPECT_EQ(tone.m_fTCGamma, 2.4) << what;
    }

    Calibration reversed;  // a curve that ends before it starts: none of its entries count
    reversed.Put<float>("TCFStart", {1.2f}).Put<float>("TCFEnd", {1}).Put<float>("TCDarkMax", {0.5f});
    EXPECT_EQ(SetUpToneParamsZt6(reversed, 0, true).m_fTCDarkMax, 0.01);
    // Eight columns instead of seven raise an exception rather than leading to the defaults.
    Calibration wide;
    wide.Put<float>("TCColorModeSettings", {1, 8}, std::vector<float>(8, 1));
    EXPECT_THROW(SetUpToneParamsZt6(wide, 0, true), FException);
}

}  // namespace
