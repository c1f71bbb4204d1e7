/*
 * Checks how white balance names, gains and colour matrices are derived from calibration entries.
 * Names are looked up first from the code stored at capture, then from the setting chosen for
 * development. For a colour temperature, a table row is interpolated in kelvin and turned into
 * gains, and its matrix is multiplied by an adjustment interpolated in mired, that is 1e6 /
 * kelvin. Colour modes finally change a matrix in place and return a contrast value.
 */
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"

#include <gtest/gtest.h>

#include "tests/kit/Calibration.h"

namespace {

TEST(WhiteBalance, NamesOfSettings) {
    // No code at all and the codes 9 and 12, which have no name here, must all end as "Auto".
    const struct {
        std::vector<uint8_t> code;
        const char* name;
    } shot[] = {{{}, "Auto"}, {{2}, "Sunlight"}, {{10}, "AutoLSP"}, {{11}, "ColorTemp"}, {{12}, "Auto"}, {{9}, "Auto"}};
    for (const auto& [code, name] : shot) {
        Calibration camera;
        camera.Put<uint8_t>("WhiteBalance", code);
        EXPECT_TRUE(GetWBShootingFromCamfile(camera) == name) << name;
    }

    // The lookup ignores case and treats daylight as another word for "Sunlight". "Shade" is
    // missing from the list below and still comes back as it is.
    const struct {
        const char *setting, *name;
    } developed[] = {{"Monochrome", "Auto"}, {"daylight", "Sunlight"}, {"Sunlight", "Sunlight"}, {"Shade", "Shade"}};
    Calibration camera, bare;
    camera.List("WhiteBalanceGains", {{"Auto", "A"}, {"Sunlight", "S"}});
    for (const auto& [setting, name] : developed) {
        EXPECT_TRUE(GetWBDevelopedFromCamfile(setting, camera) == name) << setting;
    }
    // Without a list of gains, the setting isn't translated at all.
    EXPECT_TRUE(GetWBDevelopedFromCamfile("Daylight", bare) == "Daylight");
}

// Strings 3 x 3 matrices together, one for each value, with that value on the diagonal. Multiples
// of the identity make a product of matrices a product of plain numbers.
std::vector<float> Diagonal(std::initializer_list<float> values) {
    std::vector<float> matrices;
    for (float v : values) matrices.insert(matrices.end(), {v, 0, 0, 0, v, 0, 0, 0, v});
    return matrices;
}

// 28 rows from 2000 K in steps of 100: red gain 1 + row / 4, blue gain 2, the matrix a multiple of the identity. With
// neutral adjustments the gains come out as the inverse of the row's colour.
TEST(WhiteBalance, OfAColorTemperature) {
    Calibration camera;
    std::vector<float> rows;
    for (int i = 0; i < 28; ++i) {
        const float row = static_cast<float>(i);
        rows.insert(rows.end(), {2000 + 100 * row, 1 + row / 4, 2, 1 + row, 0, 0, 0, 1 + row, 0, 0, 0, 1 + row});
    }
    // Blue comes out as 3 / 2 = 1.5 for each temperature: the third AGain over the blue 2 in the
    // rows.
    camera.Put<float>("ColorTempTableInfo", {28, 12}, rows).Put<float>("AGain", {1, 1, 3});
    // Of the two matrices, the second one, the identity, has to be used. The 9 would show up as a
    // factor in the expected values.
    camera.Put<float>("AdjustWhitebalanceMatrix01", {2, 3, 3}, Diagonal({9, 1}));
    camera.Put<float>("AdjustWhitebalanceMatrix02", {2, 3, 3}, Diagonal({9, 1}));
    // Breakpoints in mired, with adjustments 1, 2 and 3. 2350 K is 425.5 mired, which gives 2 +
    // 25.5 / 60 = 2.43. It lies at row 3.5, whose matrix is 4.5, so the product is about 10.9.
    camera.Put<float>("Index_AdjustColorMatrix", {300, 400, 460});
    camera.Put<float>("AdjustColorMatrix", {3, 3, 3}, Diagonal({1, 2, 3}));
    // The ends differ. Above 460 mired the adjustment stays at 3, but below 300 it is
    // extrapolated: 1 + (100 - 300) / 100 = -1. The table row is held at both ends, so 10000 K
    // uses row 27 with red 1 + 27 / 4 = 7.75.
    const struct {
        double kelvin, red, matrix;
    } cases[] = {{1000, 1, 3},             // before the first row and behind the last breakpoint
                 {2000, 1, 3},             //
                 {2500, 1 / 2.25, 6 * 2},  // row 5, 400 mired
                 {2350, 1 / 1.875, 4.5 * (2 + (1e6 / 2350 - 400) / 60)},
                 {3000, 1 / 3.5, 11 * (1 + (1e6 / 3000 - 300) / 100)},
                 {10000, 1 / 7.75, 28 * -1}};  // 100 mired: the slope goes on
    for (const auto& [kelvin, red, matrix] : cases) {
        const WhiteBalance balance = CalculateWBGainCCMatrixFromColorTemperature(kelvin, camera);
        EXPECT_NEAR(balance.m_cfGains.r, red, 1e-6) << kelvin;
        EXPECT_EQ(balance.m_cfGains.g, 1) << kelvin;
        EXPECT_NEAR(balance.m_cfGains.b, 1.5, 1e-6) << kelvin;
        EXPECT_NEAR(balance.m_mtxColorCorrection.m[4], matrix, 1e-4) << kelvin;
        EXPECT_EQ(balance.m_mtxColorCorrection.m[1], 0) << kelvin;
    }
    // Without a table of temperatures, the matrix stays the default one.
    Calibration none;
    none.Put<float>("AGain", {1, 1, 1});
    EXPECT_EQ(CalculateWBGainCCMatrixFromColorTemperature(5000, none).m_mtxColorCorrection, FColorMatrix());
}

TEST(WhiteBalance, ColorModes) {
    Calibration camera;
    camera.List("ColorModeCompensations", {{"Portrait", "Soft"}, {"Vivid", "None"}})
        .Put<float>("Soft", {3, 3}, Diagonal({2}));
    camera.List("ColorModeContrastCompensations", {{"Portrait", "Less"}}).Put<float>("Less", {-0.5f});
    // "Vivid" is listed with "None" and "Standard" isn't listed: both leave the matrix alone and
    // return a contrast of 0.
    const struct {
        const char* mode;
        double factor, contrast;
    } cases[] = {{"Portrait", 2, -0.5}, {"Vivid", 1, 0}, {"Standard", 1, 0}};
    for (const auto& [mode, factor, contrast] : cases) {
        FColorMatrix matrix = {1, 2, 3, 4, 5, 6, 7, 8, 9};
        EXPECT_EQ(GetColorModeContrastCompensation(matrix, mode, camera), contrast) << mode;
        EXPECT_EQ(matrix, FColorMatrix(1, 2, 3, 4, 5, 6, 7, 8, 9) * factor) << mode;
    }
}

}  // namespace
