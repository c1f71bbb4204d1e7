#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

using namespace FPixelProc2;

namespace {

std::vector<uint16_t> Make(const ToneCurveEdits& edits, FColorSpace space = 2) {
    std::vector<uint16_t> entries(3 * 65536);
    GenerateToneCurveEditorLut({&entries[0], &entries[65536], &entries[2 * 65536], 65536}, edits, space);
    EXPECT_TRUE(std::equal(entries.begin(), entries.begin() + 2 * 65536, entries.begin() + 65536));
    entries.resize(65536);
    EXPECT_TRUE(std::is_sorted(entries.begin(), entries.end()));
    return entries;
}

}  // namespace

TEST(ToneCurveEditor, WithoutEditsLightStaysAsItIs) {
    for (FColorSpace space : {0u, 1u, 4u}) {
        const std::vector<uint16_t> table = Make({{}, {64, 128, 192}}, space);
        for (size_t i = 0; i < table.size(); ++i) ASSERT_NEAR(table[i], static_cast<int>(i), 2) << space;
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
            EXPECT_GT(static_cast<float>(moved[part]) * amount, 0) << part;
            EXPECT_LT(std::abs(moved[(part + 2) % 4]) * 10, std::abs(moved[part])) << part;
            EXPECT_EQ(table.front(), 0);
            EXPECT_EQ(table.back(), 65535);
        }
}

TEST(ToneCurveEditor, SplitsInAnyOrderGiveACurve) {
    for (const ToneCurveEdits& edits :
         {ToneCurveEdits{{1, 1, -1, 1}, {200, 10, 100}}, ToneCurveEdits{{-2, 2, 2, -2}, {0, 0, 0}},
          ToneCurveEdits{{2, -2, 2, -2}, {300, 255, -40}}})
        EXPECT_EQ(Make(edits).back(), 65535);
}
