/*
 * Checks the correction that takes the colour shading of the light at the shot out of a picture
 * and puts in that of the chosen light. Each case builds a calibration and a job, makes the change
 * from them and, if there is one to make, applies it to a colour picture and to a blue plane.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/Parameters/GainGrids.h"
#include "tests/kit/Pictures.h"

namespace {

// Gains of 2 in the light of "Auto", 4 in that of "Shade", 8 for "Custom".
void PutLights(Calibration& camera) {
    // Red and blue get the gain while green stays at 1, so a change has to leave green alone.
    PutGains(camera, "SunlightColorShadingFactor", 2, 1, 2);
    PutGains(camera, "FluorescentColorShadingFactor", 4, 1, 4);
    PutGains(camera, "IncandescentColorShadingFactor", 8, 1, 8);
    camera.Put<uint16_t>("CamsysVersion", {0, 3, 2})
        .Put<float>("ColorShadingBlendRatio", {1})
        .List("ColorShadingGainRatio", {{"Auto", "RatioA"}, {"Shade", "RatioS"}, {"Custom", "RatioC"}})
        .Put<float>("RatioA", {1, 0, 0})
        .Put<float>("RatioS", {0, 1, 0})
        .Put<float>("RatioC", {0, 0, 1});
}

TEST(ColorShadingChange, LeadsFromTheShotLightToTheChosenOne) {
    constexpr uint8_t kAuto = 1, kShade = 3;
    struct {
        const char* name;
        uint16_t cameraType;
        uint8_t shot;
        const char* chosen;
        // The chosen gain divided by the gain at the shot: from Auto to Shade 4 / 2 = 2, and back
        // 2 / 4 = 0.5. A factor of 1 means that no change is made at all, as for an unknown light
        // or camera type 23.
        double factor;
    } const cases[] = {
        {"another light", 22, kAuto, "Shade", 2},    {"back again", 22, kShade, "Auto", 0.5},
        {"the same light", 22, kShade, "Shade", 1},  {"without colours", 22, kAuto, "Monochrome", 1},
        {"an unknown light", 22, kAuto, "Flash", 1}, {"a newer sensor", 23, kAuto, "Shade", 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Calibration camera;
        PutLights(camera);
        camera.Put<uint8_t>("WhiteBalance", {c.shot});
        tagAdjustmentParameters record;
        record.ullProcessVersion = ProcessVersion(3, 1, 0, 0);
        DevelopJob job;
        job.m_pCambData = &static_cast<const FCamdata&>(camera);
        job.m_pParameters = &record;
        job.m_Settings.m_uiCameraType = c.cameraType;
        job.m_Settings.m_usWBName = c.chosen;

        const ColorShadingChange change(job);
        EXPECT_EQ(static_cast<bool>(change), c.factor != 1);
        // A change that is false has nothing to apply, and the pictures would stay at 100.
        if (!change) continue;
        auto colors = Paint<FPixelClassFlt32RGB>(4, 4, Flat{100});
        auto blue = Paint<FPixelClassFlt32Mono>(8, 8, Flat{100});
        change.Apply(colors);
        change.Apply(blue);
        EXPECT_NEAR(colors.PixelAt(0, 0)->r, 100 * c.factor, 0.1);
        EXPECT_NEAR(colors.PixelAt(0, 0)->g, 100, 0.1);
        EXPECT_NEAR(*blue.PixelAt(0, 0), 100 * c.factor, 0.1);
    }
}

}  // namespace
