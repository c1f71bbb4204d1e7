/*
 * Compares RawColorBlending, which handles eight pixels at once, with the scalar PlainBlend over
 * noise pictures, then pins down a few colours by hand. Job and kMatrix are the common starting
 * point; the loops change the settings before they construct a blending, since its constructor
 * takes the job. The last test checks the tables of the tanh curves against their formula.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/RawColorBlending.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2Process/PlainColors.h"
#include "tests/kit/Pictures.h"

static DevelopJob Job() {
    DevelopJob job;
    job.m_Settings.m_uiCameraType = 23;
    job.m_Capture.m_fISOGain = 2;
    return job;
}

// Each row adds up to 1, for example 2.9 - 2.9 + 1, so greys pass through it unchanged.
constexpr FColorMatrix kMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7);

// All eight lanes get the same colour, so lane 5 stands for the others.
static FColorFloat32 Blend(const FColorFloat32& color) {
    const Color8 result = RawColorBlending(Job(), kMatrix).RawBlendColorDQ(AllColor8(color));
    return {result.r[5], result.g[5], result.b[5]};
}

TEST(RawColorBlending, EqualsThePlainWayForEveryKindOfPicture) {
    struct {
        const char* what;
        void (*change)(DevelopJob&);
    } const kinds[] = {
        {"as it is", [](DevelopJob&) {}},
        {"older camera", [](DevelopJob& j) { j.m_Settings.m_uiCameraType = 22; }},
        {"binned", [](DevelopJob& j) { j.m_Geometry.m_uiISOReduction = 2; }},
        {"digital gain", [](DevelopJob& j) { j.m_Capture.m_cfDigitalISOGain.g = 1.5; }},
        {"composed", [](DevelopJob& j) { j.m_Settings.m_bComposed = true; }},
        {"monochrome", [](DevelopJob& j) { j.m_Settings.m_bBnW = true; }},
        {"monochrome, composed", [](DevelopJob& j) { j.m_Settings.m_bBnW = j.m_Settings.m_bComposed = true; }}};
    for (const auto& kind : kinds) {
        DevelopJob job = Job();
        kind.change(job);
        const RawColorBlending blending(job, kMatrix);
        // The ranges reach from pixels wholly below the knee of 150, even when binning counts them
        // fourfold (30 x 4 = 120), to ones beyond the limit of 28672 for compositions.
        for (double most : {30.0, 300.0, 3000.0, 40000.0}) {
            // 203 is 25 x 8 + 3, so each row ends in a group that is not full.
            auto colors = Paint<FPixelClassFlt32RGB>(203, 3, Noise(-most / 5, most));
            Picture<FPixelClassFlt32RGB> results(203, 3);
            for (int y = 0; y < 3; ++y)
                ForColor8(colors.GetRowPtr(y), results.GetRowPtr(y), 203,
                          [&](const Color8& color, int) { return blending.RawBlendColorDQ(color); });
            for (size_t i = 0; i < colors.Count(); ++i)
                ASSERT_EQ(FColorFloat32(results.begin()[i]), PlainBlend(colors.begin()[i], job, kMatrix))
                    << kind.what << ", " << most << ", pixel " << i;
        }
    }
}

TEST(RawColorBlending, CorrectsStrongColoursInFullAndLeavesDarkGreysAlone) {
    // Red lies at hue 0, whose strength is 0, so nothing of the original is kept and the result is
    // the matrix times the gain of 2.
    const FColorFloat32 red(140, 0, 0), corrected = kMatrix * red * 2.0;
    EXPECT_EQ(Blend(red), corrected);
    const FColorFloat32 grey = Blend({80, 80, 80});
    for (float channel : {grey.r, grey.g, grey.b}) EXPECT_NEAR(channel, 160, 2);
    EXPECT_EQ(Blend({0, 0, 0}), FColorFloat32());
}

TEST(RawColorBlending, BlendsCompositionsByTheBrightnessOfASingleExposure) {
    DevelopJob job = Job();
    const auto colors = Paint<FPixelClassFlt32RGB>(203, 1, Noise(-60, 900));
    for (const auto& [composed, gain] : {std::pair(true, 1.0), {true, 1.5}, {false, 1.0}}) {
        job.m_Settings.m_bComposed = composed;
        job.m_Capture.m_cfDigitalISOGain.g = gain;
        const RawColorBlending blending(job, kMatrix);
        for (float divisor : {1.f, 4.f})
            for (const FColorFloat32 color : colors) {
                // A divisor is passed for single exposures too, where it must change nothing;
                // hence the 0 for PlainBlend.
                const Color8 result = blending.RawBlendColorDQ(AllColor8(color), AllFloat8(divisor));
                ASSERT_EQ(FColorFloat32(result.r[3], result.g[3], result.b[3]),
                          PlainBlend(color, job, kMatrix, composed ? divisor : 0));
            }
    }
}

TEST(RawColorBlending, HasACurveForEachChannel) {
    const std::array<TanhLUT, 3> curves = MakeTanhLUT(FColorFloat(4, 2, 4), FColorFloat(0.8, 0.8, 0.4), 16);
    EXPECT_EQ(curves[2], MakeTanhLUT(4, 0.4, 16));  // which bends last
    for (int i : {0, 1, 40, 400, 1023}) {
        // It is 1 at i = 0 and about 0.49 at 1023, so the curves sink again after their rise.
        const double fade = (std::cos(i / 640.0) + 1) / 2;  // a quarter of 1 / (16 x 10)
        EXPECT_NEAR(curves[0][i], 4 * std::tanh(i / 80.0) * fade, 1e-5) << i;
        EXPECT_NEAR(curves[1][i], 2 * std::tanh(i / 40.0) * fade, 1e-5) << i;
    }
}
