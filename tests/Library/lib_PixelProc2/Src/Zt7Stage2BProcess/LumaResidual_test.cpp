/*
 * Follows the luma residual from its making to its use. It is the ratio of the denoised blue plane
 * to the blue of the colours, later applied to the picture with a strength that depends on the
 * noise. Along the way the tests check how colours are stored, and the detail that is drawn from
 * three neighbouring rows for the sharpening. Row makes such a row from painted colours and a
 * single ratio.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/LumaResidual.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/kit/Pictures.h"

TEST(LumaResidual, OfPicturesOfOneSize) {
    const ColorEncoding single{false, 9000}, composed{true, 9000};
    struct {
        ColorEncoding encoding;
        // The ratios fit 5 being added to both sides: 0 over 95 gives 5 / 100 = 0.05, and -50
        // counts as 0. 9999 over 12500 gives 0.8, and half of the way from there to 1 makes 0.9.
        // 60000 over 1 stops at 1000, and colours of 0 give 1.
        float blue, colors, ratio;
    } const cases[] = {{single, 0, 95, 0.05f},   {single, 95, 0, 1},          {single, -50, 95, 0.05f},
                       {single, 60000, 1, 1000}, {single, 9999, 12500, 0.9f},  // half way to where white is kept
                       {single, 5000, 14000, 1}, {composed, 9000, 9000, 1},   {composed, 5, 5, 1}};
    for (const auto& c : cases) {
        float blue[16] = {c.blue, c.blue, c.blue};
        FPixelClassFlt32RGB colors[3];
        colors[0] = colors[1] = colors[2] = FColorFloat32(1, 2, c.colors);
        CreateLumaResidual(blue, colors, 3, c.encoding);
        // The ratio replaces the blue value in the same buffer.
        EXPECT_NEAR(blue[2], c.ratio, 1e-5) << c.blue << " over " << c.colors;
    }
}

TEST(LumaResidual, StoresColours) {
    auto source = Paint<FPixelClassFlt32RGB>(11, 3, Flat{900.9});
    *source.PixelAt(10, 2) = FColorFloat32(-3, 70000, 9000);
    Picture<FPixelClass48RGB> output(11, 3);
    CopyImage(output, source, {false, 9000});
    // The fraction of 900.9 is cut off, not rounded.
    EXPECT_EQ(FColorInt(*output.PixelAt(0, 1)), FColorInt(900));
    EXPECT_EQ(FColorInt(*output.PixelAt(10, 2)), FColorInt(0, 65535, 9000));
    CopyImage(output, source, {true, 9000});
    EXPECT_EQ(FColorInt(*output.PixelAt(0, 1)), FColorInt(3449));  // 9000 x 0.1001 ^ (1 / 2.4)
    // 70000 is clipped to 65535 before the curve: 9000 x 7.2817 ^ (1 / 2.4) = 20582. The level
    // 9000 itself stays where it is.
    EXPECT_EQ(FColorInt(*output.PixelAt(10, 2)), FColorInt(0, 20582, 9000));
}

namespace {

ResidualRow Row(int cols, float ratio, const Noise& show) {
    ResidualRow row(cols);
    // Eight more than needed, because the loop loads eight pixels at a time: for 29 columns the
    // last load reads 24 to 31.
    auto colors = Paint<FPixelClassFlt32RGB>(cols + 8, 1, show);
    for (int x = 0; x < cols; x += 8) row.Set(x, LoadColor8(colors.GetRowPtr(0) + x), AllFloat8(ratio));
    return row;
}

}  // namespace

TEST(LumaResidual, DetailForTheSharpeningIsWhatStandsOutOfItsNeighbours) {
    constexpr int kCols = 29;
    for (bool binned : {false, true}) {
        const ResidualRow rows[3] = {Row(kCols, 1, Noise(0, 4000, 1)), Row(kCols, 1.5f, Noise(0, 4000, 2)),
                                     Row(kCols, 0.5f, Noise(0, 4000, 3))};
        FPixelClass16SMono detail[kCols];
        SharpL(2, 50, binned).PartialResidualCreateSharpL(rows[0], rows[1], rows[2], kCols, detail);
        const float least = binned ? 100 : 80, most = binned ? 6000 : 1000, part = binned ? 0.35f : 0.2f,
                    scale = binned ? 3 : 1;
        for (int x = 0; x < kCols; ++x) {
            auto lit = [&](int row, int at) {
                return 0.299f * rows[row][ResidualRow::LitRed][at] + 0.587f * rows[row][ResidualRow::LitGreen][at] +
                       0.114f * rows[row][ResidualRow::LitBlue][at];
            };
            float around = 0, own = lit(1, x) * scale;
            // The mean of the eight neighbours; i = 4 is the pixel itself.
            for (int i = 0; i < 9; ++i)
                if (i != 4) around += lit(i / 3, x + i % 3 - 1) / 8;
            const float difference = own - around * scale;
            // The least is taken off the difference, then the rest is capped by most and by a part
            // of the pixel's own light. Unbinned, a difference of 500 at a light of 2000 leaves
            // 420, capped to 0.2 x 2000 = 400 and stored in quarters as 1600.
            float expected = std::max(std::fabs(difference) - least, 0.0f);
            expected = std::copysign(std::min({expected, most, own * part}), difference);
            // The first and last columns lack neighbours on one side and get no detail.
            EXPECT_NEAR(detail[x], x == 0 || x == kCols - 1 ? 0 : std::trunc(4 * expected + 0.5f), 1) << x;
        }
    }
}

TEST(LumaResidual, DetailFadesWhereTheSensorWasSaturated) {
    FPixelClass8Mono saturation[3] = {{0}, {100}, {255}};
    FPixelClass16SMono detail[3] = {{1000}, {1000}, {-1000}};
    DampSharpL(saturation, 1, 3, detail);
    EXPECT_EQ(detail[0], 1000);
    EXPECT_EQ(detail[1], 415);  // 1 - 100 x 0.0039 x 1.5
    EXPECT_EQ(detail[2], 491);
}

TEST(LumaResidual, IsAppliedStrongerWhereItBrightens) {
    struct {
        // The picture is 1000. A ratio of 2 at a strength of 1.5 gives 1000 x (1 + 1 x 1.5) =
        // 2500. Darkening follows the strength less: 0.5 at 3 gives 250, as if the strength were
        // 1.5.
        float ratio, strength;
        int after;
    } const cases[] = {{0.5f, 1, 500}, {2, 1, 2000}, {1, 3, 1000}, {2, 1.5f, 2500}, {0.5f, 3, 250}, {1000, 1, 65535}};
    for (const auto& c : cases) {
        FPixelClass48RGB output[5];
        ApplyResidual(Row(5, c.ratio, Noise(1000, 1000)), 5, c.strength, output);
        // Five columns don't fill a step of eight, and the last of them is checked.
        EXPECT_EQ(FColorInt(output[4]), FColorInt(c.after)) << c.ratio << ", " << c.strength;
    }
}

TEST(LumaResidual, IsStrongerWhereThereIsLessNoise) {
    enum Frames { One, Several, OneLikeSeveral };
    // Neighbouring cases mostly differ in one setting. At a gain of 20, monochrome raises the
    // strength from 1 to 1.1, and in Standard both kinds of composition get 1.8 where a single
    // exposure gets 1.4.
    const struct {
        Frames frames;
        uint32_t reduction;
        bool monochrome;
        const char* mode;
        float gain, slider, strength;
    } cases[] = {{One, 1, false, "Standard", 1, 1, 1.4f},           {One, 1, false, "Portrait", 1, 1, 1.350823f},
                 {One, 1, false, "Standard", 8, 1.5f, 1.180894f},   {One, 1, true, "Standard", 8, 1.5f, 1.20625f},
                 {One, 1, false, "Standard", 8, 1.25f, 1.171875f},  {One, 1, false, "Standard", 20, 1, 1},
                 {One, 1, true, "Standard", 20, 1, 1.1f},           {One, 2, false, "Standard", 8, 1.5f, 1.78f},
                 {One, 2, false, "Standard", 50, 1, 1.2f},          {One, 2, false, "Portrait", 1, 1, 1.350823f},
                 {Several, 1, false, "Standard", 1, 1, 1.8f},       {Several, 1, false, "Portrait", 1, 1, 1.4f},
                 {OneLikeSeveral, 1, false, "Standard", 1, 1, 1.8f}};
    for (const auto& c : cases) {
        DevelopJob job;
        job.m_Settings.m_bComposed = c.frames == Several;
        job.m_bComposedNoise = c.frames == OneLikeSeveral;
        job.m_Geometry.m_uiISOReduction = c.reduction;
        job.m_Settings.m_bBnW = c.monochrome;
        job.m_Settings.m_usColorModeName = c.mode;
        job.m_Capture.m_fISOGain = c.gain;
        Zt7Stage2BProcParams params;
        params.m_fResidualSlider = c.slider;
        EXPECT_NEAR(GetResidualStrength(job, params), c.strength, 1e-5) << (&c - cases);
    }
}
