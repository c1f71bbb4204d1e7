/*
 * Checks the table of the tone curve editor, which splits the tones into four parts and lifts or
 * lowers each by its own amount. Make builds the table and tests what must hold for any edits:
 * equal channels and entries that never fall. The tests compare tables with and without edits,
 * partly after encoding them, because the splits are given on the encoded scale from 0 to 255. The
 * last test covers the helpers for drawing the curve.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/ToneLUT/TransferCurve.h"

using namespace FPixelProc2;

namespace {

std::vector<uint16_t> Make(const ToneCurveEdits& edits, FColorSpace space = 2) {
    std::vector<uint16_t> entries(3 * 65536);
    GenerateToneCurveEditorLut({&entries[0], &entries[65536], &entries[2 * 65536], 65536}, edits, space);
    // Comparing the first two tables with the data one table further on shows in one go that all
    // three channels are equal.
    EXPECT_TRUE(std::equal(entries.begin(), entries.begin() + 2 * 65536, entries.begin() + 65536));
    entries.resize(65536);
    EXPECT_TRUE(std::is_sorted(entries.begin(), entries.end()));
    return entries;
}

}  // namespace

TEST(ToneCurveEditor, WithoutEditsLightStaysAsItIs) {
    for (FColorSpace space : {0u, 1u, 4u}) {
        // The splits alone must change nothing; the tolerance of 2 leaves room for rounding.
        const std::vector<uint16_t> table = Make({{}, {64, 128, 192}}, space);
        for (size_t i = 0; i < table.size(); ++i) ASSERT_NEAR(table[i], static_cast<int>(i), 2) << space;
    }
}

TEST(ToneCurveEditor, PartsOverlapByTheirWidth) {
    const TransferCurve encoding(2);
    const std::vector<uint16_t> plain = Make({{}, {64, 128, 192}});
    // The range of each part on the encoded scale: the second runs from 32 to 160 and the third
    // from 96 to 255, so they overlap.
    constexpr double kBegins[] = {0, 64 - 32, 128 - 32, 192}, kEnds[] = {64, 128 + 32, 255, 255};
    for (size_t part = 0; part < 4; ++part)
        for (float amount : {0.5f, -0.5f}) {
            ToneCurveEdits edits = {{}, {64, 128, 192}};
            edits.m_afAmount[part] = amount;
            const std::vector<uint16_t> table = Make(edits);
            double most = 0, place = 0;
            for (int i = 0; i < 255; ++i) {
                // The table is indexed by linear light, so each encoded step is decoded to find
                // its entry; both results are encoded again to measure the shift on the scale of
                // the splits.
                const auto at = static_cast<size_t>(encoding.Decode(i / 255.0) * 65535);
                const double moved =
                    std::abs(encoding.Encode(table[at] / 65535.0) - encoding.Encode(plain[at] / 65535.0));
                if (moved > most) most = moved, place = i;
            }
            // Where a power changes a share the most.
            const double power = std::exp2(-amount), share = std::pow(power, 1 / (1 - power));
            EXPECT_NEAR(place, kBegins[part] + share * (kEnds[part] - kBegins[part]), 7) << part << ' ' << amount;
        }
}

TEST(ToneCurveEditor, EachAmountLiftsItsPart) {
    // Linear light of the encoded values 32, 96, 160 and 224 of 255.
    constexpr size_t kMiddles[] = {946, 7677, 23179, 48968};
    const std::vector<uint16_t> plain = Make({{}, {64, 128, 192}});
    for (size_t part = 0; part < 4; ++part)
        for (float amount : {0.5f, -0.5f}) {
            ToneCurveEdits edits = {{}, {64, 128, 192}};
            edits.m_afAmount[part] = amount;
            const std::vector<uint16_t> table = Make(edits);
            int moved[4];
            for (size_t i = 0; i < 4; ++i) moved[i] = table[kMiddles[i]] - plain[kMiddles[i]];
            // The product is positive when the entry moved in the direction of the amount, whether
            // up or down.
            EXPECT_GT(static_cast<float>(moved[part]) * amount, 0) << part;
            // The part two places away must move less than a tenth as much. Direct neighbours are
            // not compared, because parts overlap.
            EXPECT_LT(std::abs(moved[(part + 2) % 4]) * 10, std::abs(moved[part])) << part;
            EXPECT_EQ(table.front(), 0);
            EXPECT_EQ(table.back(), 65535);
        }
}

TEST(ToneCurveEditor, SplitsInAnyOrderGiveACurve) {
    // Splits in falling order, all at 0, or outside 0 to 255 must still give a rising table, which
    // Make checks, with white at its end.
    for (const ToneCurveEdits& edits :
         {ToneCurveEdits{{1, 1, -1, 1}, {200, 10, 100}}, ToneCurveEdits{{-2, 2, 2, -2}, {0, 0, 0}},
          ToneCurveEdits{{2, -2, 2, -2}, {300, 255, -40}}})
        EXPECT_EQ(Make(edits).back(), 65535);
}

TEST(ToneCurveEditor, ItsDrawingTools) {
    using namespace ToneCurveEditor;
    using Values = std::vector<float>;
    EXPECT_EQ(linspace(-1, 2, 4), (Values{-1, 0, 1, 2}));
    // The last value must be exactly the given end, not a sum of rounded steps.
    EXPECT_EQ(linspace(0.1f, 0.7f, 8).back(), 0.7f);
    EXPECT_EQ(linspace(0, 3, 1), Values{3});
    // A count of zero or less, and a range that is empty or runs backwards, give no values.
    for (const Values& none : {linspace(0, 1, 0), linspace(0, 1, -1), linspace(1, 1, 5), linspace(2, 1, 5)})
        EXPECT_TRUE(none.empty());

    // Any part of a curve is what the whole one holds there.
    const Values control = {0, 0.1f, 0.9f, 1}, whole = bezierForMultiThread(control, 0, 4096);
    EXPECT_EQ(whole.back(), 1);
    // Must match to the last bit, so that blocks computed separately join without a step; the end
    // index is not included.
    EXPECT_EQ(bezierForMultiThread(control, 100, 131), Values(&whole[100], &whole[131]));
    EXPECT_TRUE(bezierForMultiThread(control, 7, 7).empty());

    Values encoded = {0, 20, 500, 1000}, power = encoded;
    applyUngammaToLUT(encoded, 2);
    applyUngammaToLUT(power, 4);
    for (size_t i = 0; i < 4; ++i) {
        // Values count relative to the last one, 1000. 20 is a share of 0.02 on the straight part
        // of sRGB, while 500 goes through the power as (0.5 + 0.055) / 1.055.
        const double wanted[] = {0, 20 / 12.92, 1000 * std::pow(0.555 / 1.055, 2.4), 1000};
        EXPECT_NEAR(encoded[i], wanted[i], 1e-3);
    }
    EXPECT_NEAR(power[2], 1000 * std::pow(0.5, 1.8), 1e-3);
}
