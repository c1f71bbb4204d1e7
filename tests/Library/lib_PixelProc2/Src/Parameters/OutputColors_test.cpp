#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

void ExpectNear(const FColorFloat& color, const FColorFloat& expected, const char* what) {
    EXPECT_NEAR(color.r, expected.r, 1e-6) << what;
    EXPECT_NEAR(color.g, expected.g, 1e-6) << what;
    EXPECT_NEAR(color.b, expected.b, 1e-6) << what;
}

TEST(OutputColors, SaturationKeepsTheLuma) {
    const FColorFloat color(100, 50, 10), luma(100 * 0.299 + 50 * 0.587 + 10 * 0.114);
    const struct {
        double slider;
        bool composed;
        double stretch;
    } cases[] = {{0, false, 1}, {2, false, 2}, {5, false, 2}, {-3, false, 0}, {0, true, 1 / 0.7}, {NAN, false, 0}};
    for (auto [slider, composed, stretch] : cases) {
        const OutputMatrices matrices = GetOutputMatrices(slider, 2, 2, composed);
        ExpectNear(matrices.m_mtxSaturation * color, luma + (color - luma) * stretch, "saturation");
        EXPECT_EQ(matrices.m_mtxOutput, matrices.m_mtxSaturation);
        EXPECT_EQ(matrices.m_mtxConversion * color, color);
    }
}

TEST(OutputColors, ConversionKeepsWhite) {
    for (FColorSpace space : {3u, 4u, 8u, 11u}) {
        const OutputMatrices matrices = GetOutputMatrices(1, 2, space, false);
        const FColorFloat white = matrices.m_mtxConversion * FColorFloat(1), color(3, 2, 1);
        for (double channel : {white.r, white.g, white.b}) EXPECT_NEAR(channel, 1, 1e-3) << space;
        EXPECT_NE(matrices.m_mtxConversion, FColorMatrix(FColorFloat(1))) << space;
        ExpectNear(matrices.m_mtxOutput * color, matrices.m_mtxSaturation * (matrices.m_mtxConversion * color), "both");
    }
    EXPECT_EQ(GetOutputMatrices(1, 2, 5, false).m_mtxOutput, FColorMatrix(FColorFloat(1)));
}

TEST(OutputColors, Gains) {
    const struct {
        const char* what;
        FColorFloat adjustment;
        bool monochrome, composed;
        FColorFloat gains;
    } cases[] = {{"none", {0, 0, 0}, false, false, {1, 1, 1}},
                 {"damaged", {1, NAN, 1}, false, false, {1, 1, 1}},
                 {"one is 0", {1, 0, 1}, false, false, {1, 0, 1}},
                 {"composed", {2, 1, 0.5}, false, true, {std::pow(2, 1 / 2.4), 1, std::pow(0.5, 1 / 2.4)}},
                 {"neutral toning", {0, 0, 0}, true, true, {1, 0, 0}},
                 {"toning", {2, 1, 1}, true, false, {1.299, -0.169, 0.5}}};
    for (const auto& [what, adjustment, monochrome, composed, gains] : cases) {
        ExpectNear(GetOutputGains(adjustment, monochrome, composed), gains, what);
    }
}

TEST(OutputColors, TonePlanesLieBehindEachOther) {
    std::vector<uint16_t> tone(3 * OutputTables::kSize), plain(OutputTables::kSize, 9);
    std::vector<int32_t> retinex(OutputTables::kSize, -7);
    tone[65535] = 1, tone[2 * 65536 - 1] = 2, tone[3 * 65536 - 1] = 3;
    const OutputTables tables(tone.data(), tone.data(), retinex.data(), plain.data(), plain.data());
    const FColorUInt16 last = {1, 2, 3};
    EXPECT_EQ(tables.m_Tone[65535], last);
    EXPECT_EQ(tables.m_ToneCurveEditor[65535], last);
    EXPECT_EQ(tables.m_Retinex[65535], -7);
    EXPECT_EQ(tables.m_Gamma[0] + tables.m_Ungamma[65535], 18);
}

}  // namespace
