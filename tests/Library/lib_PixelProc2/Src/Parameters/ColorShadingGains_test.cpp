/*
 * Tests the mixing of shading gains from grids for three kinds of light. The ratios of "Auto" give
 * a first mixture, and the ratios of the chosen white balance are blended into it; where these
 * come from depends on the version of the data and on whether the picture is developed as shot. A
 * last test covers the compensation that leads from one set of gains to another.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ColorShadingGains.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/Parameters/GainGrids.h"

namespace {

// Sunlight, fluorescent and incandescent light have gains of 1, 10 and 100, so that a result shows what is in it.
void PutLights(Calibration& camera) {
    PutGains(camera, "SunlightColorShadingFactor", 1, 1, 2);
    PutGains(camera, "FluorescentColorShadingFactor", 10, 1, 20);
    PutGains(camera, "IncandescentColorShadingFactor", 100, 1, 200);
}

TEST(ColorShadingGains, MixLightsByWhiteBalance) {
    // "Auto" mixes half of sunlight and half of fluorescent light: 0.5 * 1 + 0.5 * 10 = 5.5. A
    // blend ratio of 0.25 keeps three quarters of that, so "Shade" gives 5.5 * 0.75 + 100 * 0.25 =
    // 29.125. The 55 is AutoColorShadingRatio: half of 10 and half of 100. In version 1.0 the
    // fourth number of RatioS, 0.5, takes the place of the blend ratio.
    struct {
        uint16_t version[2];  // minor and revision
        const char* whiteBalance;
        bool asShot;
        double red;
    } cases[] = {
        {{3, 2}, "Auto", true, 0.5 + 5},
        {{3, 2}, "Shade", true, (0.5 + 5) * 0.75 + 100 * 0.25},
        {{3, 2}, "Custom", true, (0.5 + 5) * 0.75 + 10 * 0.25},  // newer data has it in the list
        {{3, 1}, "Shade", false, (0.5 + 5) * 0.75 + 100 * 0.25},
        {{3, 1}, "Custom", false, (0.5 + 5) * 0.75 + 55 * 0.25},  // its own entry
        {{3, 1}, "Custom", true, (0.5 + 5) * 0.75 + 1 * 0.25},    // told by its gains: sunlight
        {{1, 0}, "Auto", true, 0.5 + 5},
        {{1, 0}, "Shade", true, (0.5 + 5) * 0.5 + 100 * 0.5},  // older data has the blend beside the ratio
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.version[0] << "." << c.version[1] << " " << c.whiteBalance << c.asShot);
        Calibration camera;
        PutLights(camera);
        camera.Put<uint16_t>("CamsysVersion", {0, c.version[0], c.version[1]})
            .Put<float>("ColorShadingBlendRatio", {0.25f})
            .List("ColorShadingGainRatio", {{"Auto", "RatioA"}, {"Shade", "RatioS"}, {"Custom", "RatioC"}})
            .Put<float>("RatioA", {0.5f, 0.5f, 0, 0.9f})
            .Put<float>("RatioS", {0, 0, 1, 0.5f})
            .Put<float>("RatioC", {0, 1, 0})
            .Put<float>("AutoColorShadingRatio", {0, 0.5f, 0.5f})
            .Put<float>("AdjustWhitebalanceMatrix01", {2, 3, 3}, {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0})
            .Put<float>("Custom", {2, 1, 1});
        auto gains = GenerateColorShadingGainTables(camera, c.whiteBalance, c.asShot);
        ASSERT_TRUE(gains);
        EXPECT_NEAR(gains->red.GetRowPtr(0)[0], c.red, 1e-4);
        // The blue grids were stored with twice the gains of the red ones, so any mixture keeps
        // that factor.
        EXPECT_NEAR(gains->blue.GetRowPtr(0)[0], 2 * c.red, 1e-4);
    }
}

// Its gains tell under which light a white balance belongs; without a matrix to compare them it is incandescent.
TEST(ColorShadingGains, ClassifyGains) {
    struct {
        float redGain;
        bool hasMatrix;
        double red;
    } cases[] = {{1.4f, true, 1}, {1.2f, true, 10}, {1, true, 100}, {1.4f, false, 100}};
    for (const auto& c : cases) {
        Calibration camera;
        PutLights(camera);
        // A blend ratio of 1 leaves nothing of the "Auto" mixture, so the result is the gain of
        // the one light that was recognized. "Custom" is missing from the list, which leaves its
        // gains as the only hint.
        camera.Put<uint16_t>("CamsysVersion", {0, 3, 0})
            .Put<float>("ColorShadingBlendRatio", {1})
            .List("ColorShadingGainRatio", {{"Auto", "Ratio"}})
            .Put<float>("Ratio", {1, 0, 0})
            .Put<float>("Custom", {c.redGain, 1, 1});
        if (c.hasMatrix)
            camera.Put<float>("AdjustWhitebalanceMatrix01", {2, 3, 3},
                              {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0});
        auto gains = GenerateColorShadingGainTables(camera, "Custom", true);
        ASSERT_TRUE(gains);
        EXPECT_NEAR(gains->red.GetRowPtr(0)[0], c.red, 1e-4) << c.redGain;
    }
}

TEST(ColorShadingGains, CompensationLeadsFromOneToTheOther) {
    auto gains = [](float first) {
        ColorShadingGains two{{2, 1}, {2, 1}};
        for (int i = 0; i < 2; ++i) {
            two.red.GetRowPtr(0)[i] = first + static_cast<float>(i);
            two.blue.GetRowPtr(0)[i] = 2 * first;
        }
        return std::optional(two);
    };
    auto way = GenerateCompensationColorShadingGainTables(gains(1), gains(4));
    ASSERT_TRUE(way);
    // The compensation is the second set divided by the first, element by element: 4 / 1, 5 / 2
    // and, in blue, 8 / 2.
    EXPECT_EQ(way->red.GetRowPtr(0)[0], 4);
    EXPECT_EQ(way->red.GetRowPtr(0)[1], 2.5f);
    EXPECT_EQ(way->blue.GetRowPtr(0)[1], 4);
    // If either the second set or the calibration data is missing, the result is empty and not a
    // table of ones.
    EXPECT_FALSE(GenerateCompensationColorShadingGainTables(gains(1), {}));
    EXPECT_FALSE(GenerateColorShadingGainTables(Calibration(), "Auto", true));
}

}  // namespace
