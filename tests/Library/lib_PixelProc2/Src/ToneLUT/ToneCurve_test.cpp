/*
 * Checks the tone tables of GenerateZt6ToneCurve and GenerateZt6ToneCurveDRX. Make picks one of
 * them by the range, tests that the channels agree and that the table rises, and returns a single
 * channel. The tests then look at fixed entries, at the direction in which each slider moves
 * shadows and lights, at the place where white is reached, and at a table that is too short.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

namespace {

ToneParams Standard() {
    ToneParams params;
    params.m_fTCFStart = -1.19, params.m_fTCFEnd = 2.85;
    params.m_fTCFSteepness = 3, params.m_fTCFSteepness2 = 1.55;
    params.m_fTCBreak = 0.078;
    params.m_fTCGamma = 1 / 0.45;
    params.m_fTCScale = 1;
    return params;
}

// A range of 0 selects GenerateZt6ToneCurve, any positive one GenerateZt6ToneCurveDRX.
std::vector<uint16_t> Make(const ToneSliders& sliders, bool monochrome = false, double range = 0,
                           const ToneParams& params = Standard()) {
    std::vector<uint16_t> entries(3 * 65536);
    const ToneLUT table(&entries[0], &entries[65536], &entries[2 * 65536], 65536);
    if (range > 0)
        GenerateZt6ToneCurveDRX(16384, range, params, sliders, 16, table, monochrome);
    else
        GenerateZt6ToneCurve(16384, params, sliders, 16, table, monochrome);
    // Shows that all three channels are equal by comparing the data with itself, one table further
    // on.
    EXPECT_TRUE(std::equal(entries.begin(), entries.begin() + 2 * 65536, entries.begin() + 65536));
    entries.resize(65536);
    for (size_t i = 1; i < entries.size(); ++i)
        EXPECT_GE(entries[i] + 1, entries[i - 1]) << i;  // rounding may go down by one
    return entries;
}

}  // namespace

TEST(ToneCurve, BringsGreysAndWhiteWhereTheyBelong) {
    const std::vector<uint16_t> table = Make({});
    EXPECT_EQ(table[0], 0);
    EXPECT_EQ(table[1276], 13992);
    EXPECT_EQ(table[1278], 14023);
    EXPECT_EQ(table[1282], 14085);
    EXPECT_GE(table[16383], 65534);
    // Entries beyond 16383 hold the same white, so higher inputs do not wrap or darken.
    EXPECT_EQ(table[65535], table[16383]);
    ToneParams half = Standard();
    // Half the scale halves white, 65535 to about 32767, with either function.
    half.m_fTCScale = 0.5;
    for (double range : {0.0, 16384.0}) EXPECT_NEAR(Make({}, false, range, half)[65535], 32767, 2);
}

// An entry of the shadows and one of the lights, against those without sliders.
TEST(ToneCurve, SlidersLiftOrLowerTheirPart) {
    constexpr size_t kShadow = 200, kLight = 6000;
    // Each case moves one slider and names the expected direction for both entries.
    struct {
        ToneSliders sliders;
        int shadow, light;  // 1: lifted, 0: not judged
    } const cases[] = {{{1, 0, 0, 0}, 1, 1},   {{-1, 0, 0, 0}, -1, -1}, {{0, 1, 0, 0}, 1, 0},
                       {{0, -1, 0, 0}, -1, 0}, {{0, 0, 1, 0}, -1, 1},   {{0, 0, 0, 1}, 0, 1}};
    for (bool monochrome : {false, true})
        for (double range : {0.0, 16384.0}) {
            const std::vector<uint16_t> plain = Make({}, monochrome, range);
            for (const auto& c : cases) {
                const std::vector<uint16_t> table = Make(c.sliders, monochrome, range);
                const int shadow = table[kShadow] - plain[kShadow], light = table[kLight] - plain[kLight];
                // The product with the expected sign must be at least 1, so an unchanged entry
                // fails where a move is expected. With an expected 0 both sides are 0 and the
                // check passes whatever the entry does.
                EXPECT_GE(c.shadow * shadow, std::abs(c.shadow)) << (&c - cases) << monochrome << range;
                EXPECT_GE(c.light * light, std::abs(c.light)) << (&c - cases) << monochrome << range;
            }
        }
    // Sliders beyond their range act like the limits: exposure 9 like 4, the second 5 like 2, the
    // third -9 like -2, the last 3 like 2.
    EXPECT_EQ(Make({9, 5, -9, 3}), Make({4, 2, -2, 2}));
}

TEST(ToneCurve, WhiteMovesWithTheExposure) {
    EXPECT_GE(Make({1, 0, 0, 0})[16383], 65534);
    // One stop less exposure needs twice the light for white: entry 16384 is now clearly below it,
    // and white comes by 32767.
    EXPECT_LT(Make({-1, 0, 0, 0})[16384], 60000);
    EXPECT_GE(Make({-1, 0, 0, 0})[32767], 65534);
    // Composed pictures stay white to the end of their range at any exposure, also before it has been measured.
    for (double range : {1.0, 16384.0, 20000.0})
        for (double exposure : {0.0, 1.0, 2.0})
            EXPECT_GE(Make({exposure, 0, 0, 0}, false, range)[65535], 65530) << range;
}

TEST(ToneCurve, AShortTableIsRefused) {
    std::vector<uint16_t> entries(16384);
    // The channels share one buffer of 16384 entries, a quarter of what Make provides; the call
    // must refuse it.
    const ToneLUT table(entries.data(), entries.data(), entries.data(), 16384);
    EXPECT_THROW(GenerateZt6ToneCurve(16384, Standard(), {}, 16, table, false), FException);
}
