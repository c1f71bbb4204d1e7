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

std::vector<uint16_t> Make(const ToneSliders& sliders, bool monochrome = false, double range = 0,
                           const ToneParams& params = Standard()) {
    std::vector<uint16_t> entries(3 * 65536);
    const ToneLUT table(&entries[0], &entries[65536], &entries[2 * 65536], 65536);
    if (range > 0)
        GenerateZt6ToneCurveDRX(16384, range, params, sliders, 16, table, monochrome);
    else
        GenerateZt6ToneCurve(16384, params, sliders, 16, table, monochrome);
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
    EXPECT_EQ(table[65535], table[16383]);
    ToneParams half = Standard();
    half.m_fTCScale = 0.5;
    for (double range : {0.0, 16384.0}) EXPECT_NEAR(Make({}, false, range, half)[65535], 32767, 2);
}

// An entry of the shadows and one of the lights, against those without sliders.
TEST(ToneCurve, SlidersLiftOrLowerTheirPart) {
    constexpr size_t kShadow = 200, kLight = 6000;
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
                EXPECT_GE(c.shadow * shadow, std::abs(c.shadow)) << (&c - cases) << monochrome << range;
                EXPECT_GE(c.light * light, std::abs(c.light)) << (&c - cases) << monochrome << range;
            }
        }
    EXPECT_EQ(Make({9, 5, -9, 3}), Make({4, 2, -2, 2}));
}

TEST(ToneCurve, WhiteMovesWithTheExposure) {
    EXPECT_GE(Make({1, 0, 0, 0})[16383], 65534);
    EXPECT_LT(Make({-1, 0, 0, 0})[16384], 60000);
    EXPECT_GE(Make({-1, 0, 0, 0})[32767], 65534);
    // Composed pictures stay white to the end of their range at any exposure, also before it has been measured.
    for (double range : {1.0, 16384.0, 20000.0})
        for (double exposure : {0.0, 1.0, 2.0})
            EXPECT_GE(Make({exposure, 0, 0, 0}, false, range)[65535], 65530) << range;
}

// Entries of deep shadows, a mid grey and lights of the older film curve.
TEST(ToneCurve, TheFinalCurveTurnsAroundAMidGrey) {
    constexpr size_t kSize = 65536, kShadow = 64, kGrey = 737, kLight = 2048;
    std::vector<int16_t> linear(kSize);
    for (size_t i = 0; i < kSize; ++i) linear[i] = static_cast<int16_t>(i);
    auto make = [&](const ToneSliders& sliders, const FColorFloat& gains = FColorFloat(1),
                    FinalToneLook look = FinalToneLook::Plain) {
        std::vector<int16_t> entries(3 * kSize, -1);
        GenerateFinalToneCurve(sliders, gains, {linear.data(), kSize},
                               {&entries[0], &entries[kSize], &entries[2 * kSize], kSize}, look);
        for (size_t i = 0; i < entries.size(); i += kSize) {
            EXPECT_TRUE(std::is_sorted(&entries[i], &entries[i + 32768]));
            EXPECT_EQ(entries[i + 8160], entries[i + 32767]);
            EXPECT_EQ(std::count(&entries[i + 32768], entries.data() + i + kSize, 0), 32768);
        }
        return entries;
    };
    const auto plain = make({});
    struct {
        ToneSliders sliders;
        int shadow, grey, light;  // 1: lifted
    } const cases[] = {{{1, 0, 0, 0}, 1, 1, 1},  {{0, 1, 0, 0}, 1, 0, 0},   {{0, -1, 0, 0}, -1, 0, 0},
                       {{0, 0, 1, 0}, -1, 0, 1}, {{0, 0, 0, -1}, 0, 0, -1}, {{0, 0, 0, 1}, 0, 0, 1}};
    auto sign = [](int value) { return (value > 1) - (value < -1); };
    for (const auto& c : cases) {
        const auto curve = make(c.sliders);
        EXPECT_EQ(sign(curve[kShadow] - plain[kShadow]), c.shadow) << (&c - cases);
        EXPECT_EQ(sign(curve[kGrey] - plain[kGrey]), c.grey) << (&c - cases);
        EXPECT_EQ(sign(curve[kLight] - plain[kLight]), c.light) << (&c - cases);
    }
    EXPECT_NEAR(plain[kGrey], 737, 2);
    EXPECT_EQ(plain[8160], 16384);
    EXPECT_EQ(make({0, -0.2, 0.4, 0.2}, FColorFloat(3))[kLight], make({0, -0.2, 0.4, 0.2})[kLight]);
    EXPECT_EQ(make({}, FColorFloat(1), FinalToneLook::Lively), make({0.6, -0.2, 0.4, 0.2}));
    EXPECT_EQ(make({}, FColorFloat(1), FinalToneLook::BrightLights), make({0, 0, 0, 0.8}));
    // Gains (2, 1, 1) have the means 1.3 and 1.176: red grows by 2 / 1.238 or 0.69 stops.
    const auto red = make({}, {2, 1, 1}), brighter = make({std::log2(2 / 1.2382353), 0, 0, 0});
    EXPECT_NEAR(red[kLight], brighter[kLight], 1);
    EXPECT_LT(red[kSize + kGrey], 737);
}

TEST(ToneCurve, TheFinalCurveRisesUnbentToItsTop) {
    constexpr size_t kSize = 65536;
    constexpr double kStraight = (1 - 0.64375) / 1.29125 * 4 - 2;  // with this contrast the curve changes nothing
    std::vector<int16_t> input(kSize, 32767), entries(3 * kSize);
    input[0] = 0;
    GenerateFinalToneCurve({0, 0, kStraight, 0}, FColorFloat(1), {input.data(), kSize},
                           {&entries[0], &entries[kSize], &entries[2 * kSize], kSize}, FinalToneLook::Plain);
    EXPECT_EQ(entries[8], 8192);  // a quarter of the way to 32767
    EXPECT_EQ(entries[16], 16384);
    EXPECT_EQ(entries[24], 16384);
}

TEST(ToneCurve, AShortTableIsRefused) {
    std::vector<uint16_t> entries(16384);
    const ToneLUT table(entries.data(), entries.data(), entries.data(), 16384);
    EXPECT_THROW(GenerateZt6ToneCurve(16384, Standard(), {}, 16, table, false), FException);
    std::vector<int16_t> more(65535);
    EXPECT_THROW(GenerateFinalToneCurve({}, FColorFloat(1), {more.data(), 32768},
                                        {more.data(), more.data(), more.data(), 65535}, FinalToneLook::Plain),
                 FException);
}
