#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

#include <gtest/gtest.h>

#include "tests/kit/Calibration.h"

namespace {

TEST(Stage2Settings, ColorsOfStage2LoseTheISOGain) {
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

TEST(Stage2Settings, ChromaticAberration) {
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
