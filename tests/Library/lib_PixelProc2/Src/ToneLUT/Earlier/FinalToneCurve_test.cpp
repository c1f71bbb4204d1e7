/*
 * Checks the tables of GenerateFinalToneCurve mostly by comparing them with each other. The helper
 * make builds all three channels from a linear input and tests the shape that every such curve
 * must have. The cases then move one slider at a time and look at a shadow, a grey and a light,
 * while looks and channel gains are matched with the sliders that give the same curve.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/Earlier/FinalToneCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

// Entries of deep shadows, a mid grey and lights of the older film curve.
TEST(FinalToneCurve, TurnsAroundAMidGrey) {
    constexpr size_t kSize = 65536, kShadow = 64, kGrey = 737, kLight = 2048;
    std::vector<int16_t> linear(kSize);
    // The cast wraps from 32768 on, so the upper half of the input runs from -32768 to -1.
    for (size_t i = 0; i < kSize; ++i) linear[i] = static_cast<int16_t>(i);
    auto make = [&](const ToneSliders& sliders, const FColorFloat& gains = FColorFloat(1),
                    FinalToneLook look = FinalToneLook::Plain) {
        // The filler -1 makes the count of zeros below fail if an entry of the upper half is left
        // out.
        std::vector<int16_t> entries(3 * kSize, -1);
        GenerateFinalToneCurve(sliders, gains, {linear.data(), kSize},
                               {&entries[0], &entries[kSize], &entries[2 * kSize], kSize}, look);
        for (size_t i = 0; i < entries.size(); i += kSize) {
            // Each channel must rise over the lower half, be level from entry 8160 on, and hold 0
            // for all 32768 negative inputs.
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
    // Differences of up to 1 count as no change, so rounding cannot decide a case.
    auto sign = [](int value) { return (value > 1) - (value < -1); };
    for (const auto& c : cases) {
        const auto curve = make(c.sliders);
        EXPECT_EQ(sign(curve[kShadow] - plain[kShadow]), c.shadow) << (&c - cases);
        EXPECT_EQ(sign(curve[kGrey] - plain[kGrey]), c.grey) << (&c - cases);
        EXPECT_EQ(sign(curve[kLight] - plain[kLight]), c.light) << (&c - cases);
    }
    EXPECT_NEAR(plain[kGrey], 737, 2);
    EXPECT_EQ(plain[8160], 16384);
    // Equal gains cancel out: the table for 3 in every channel is the one for 1.
    EXPECT_EQ(make({0, -0.2, 0.4, 0.2}, FColorFloat(3))[kLight], make({0, -0.2, 0.4, 0.2})[kLight]);
    EXPECT_EQ(make({}, FColorFloat(1), FinalToneLook::Lively), make({0.6, -0.2, 0.4, 0.2}));
    EXPECT_EQ(make({}, FColorFloat(1), FinalToneLook::BrightLights), make({0, 0, 0, 0.8}));
    // Gains (2, 1, 1) have the means 1.3 and 1.176: red grows by 2 / 1.238 or 0.69 stops.
    const auto red = make({}, {2, 1, 1}), brighter = make({std::log2(2 / 1.2382353), 0, 0, 0});
    EXPECT_NEAR(red[kLight], brighter[kLight], 1);
    EXPECT_LT(red[kSize + kGrey], 737);
}

TEST(FinalToneCurve, RisesUnbentToItsTop) {
    constexpr size_t kSize = 65536;
    constexpr double kStraight = (1 - 0.64375) / 1.29125 * 4 - 2;  // with this contrast the curve changes nothing
    // With every input but the first at the top, the first entries show how the curve is filled in
    // between: they lie on a line that would reach 32767 at entry 32. Entry 8 is 8 / 32 * 32767 =
    // 8191.75, rounded to 8192; entry 24 would be about 24575 and is held at 16384.
    std::vector<int16_t> input(kSize, 32767), entries(3 * kSize);
    input[0] = 0;
    GenerateFinalToneCurve({0, 0, kStraight, 0}, FColorFloat(1), {input.data(), kSize},
                           {&entries[0], &entries[kSize], &entries[2 * kSize], kSize}, FinalToneLook::Plain);
    EXPECT_EQ(entries[8], 8192);  // a quarter of the way to 32767
    EXPECT_EQ(entries[16], 16384);
    EXPECT_EQ(entries[24], 16384);
}

TEST(FinalToneCurve, AShortTableIsRefused) {
    // One entry less than the 65536 used above. The channels can share the buffer, as the call is
    // expected to throw.
    std::vector<int16_t> more(65535);
    EXPECT_THROW(GenerateFinalToneCurve({}, FColorFloat(1), {more.data(), 32768},
                                        {more.data(), more.data(), more.data(), 65535}, FinalToneLook::Plain),
                 FException);
}
