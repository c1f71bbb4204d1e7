/*
 * Checks the sums of weights and colours that the window adders make for several pixels at once.
 * The first test leaves a single pixel in each window, so a lane's sum is the weight of one
 * distance and can be held against the formula. The second expects one run of the wider adder on a
 * noisy plane to equal several runs of the narrow one, without tolerance. WindowSums carries the
 * factors and the reach of each lane in and the sums out.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowSums.h"

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

namespace {

// The whole table, and the most weights for which sixteen and eight lanes have a quicker way.
constexpr float kThresholds[] = {0, 0.1355f, 0.75f};
constexpr int kMost = WindowSums::kMost;

void FillLanes(WindowSums::Colors& colors, float r, float g, float b) {
    for (int i = 0; i < kMost; i += 8) colors.Set(i, AllColor8({r, g, b}));
}

}  // namespace

TEST(WindowSums, WeighEveryDistanceAsInTheTable) {
    // A line is kMost long, so row 1 lies below row 0. Black and white differ by 1, which makes
    // the red factor alone the distance.
    float rows[2][kMost] = {};  // black, then white
    std::fill_n(rows[1], kMost, 1.f);
    // The only pixel of a window is below its centre.
    const Windows windows = {rows[0], rows[0], rows[0], kMost, -1, 1, 0, 1, Shrinks::Sideways};
    for (const WindowAdder& adder : GetWindowAdders())
        for (float threshold : kThresholds) {
            // 0.1355 keeps the places 0 to 511 and 0.75 keeps 0 to 73; smaller weights count as 0.
            const RangeWeights weights(threshold);
            for (int place = 0; place < 2100; ++place)
                for (float rounding : {-0.5f, 0.49f}) {
                    WindowSums sums(0);
                    // A half goes up: 2.5 has to weigh as place 3, and 2047.5 as 2048, which
                    // weighs nothing.
                    FillLanes(sums.factors, std::max(0.f, static_cast<float>(place) + rounding), 0, 0);
                    adder.AddUp(windows, weights, sums);
                    auto weight = static_cast<float>(std::exp(-8.0 * place / 2047));
                    if (weight < threshold || place > 2047) weight = 0;
                    for (int i = 0; i < adder.lanes; ++i)
                        ASSERT_EQ(sums.weights[i], weight) << adder.lanes << " lanes, " << threshold << ", " << place;
                }
        }
}

TEST(WindowSums, HaveTheSameBitsWithAnyNumberOfLanes) {
    // The wide adder below is the second entry, which has to exist.
    if (GetWindowAdders().size() < 2) GTEST_SKIP() << "This processor has one width.";
    constexpr int kReach = 6, kLine = kMost + 2 * kReach;
    const auto plane = Paint<FPixelClassFlt32Mono>(kLine, 2 * kReach + 1, Noise(0, 100));
    const float* const center = &plane.PixelAt(kReach, kReach)->v;
    for (float threshold : kThresholds)
        for (int step : {1, 2})
            for (bool differ : {false, true})
                for (Shrinks shrinks : {Shrinks::AllRound, Shrinks::Sideways, Shrinks::SidewaysAndUp}) {
                    const RangeWeights weights(threshold);
                    // g and b start one pixel beside r, so side is one less than kReach to keep
                    // their windows on the plane.
                    Windows windows{.r = center,
                                    .g = center + 1,
                                    .b = center - 1,
                                    .line = kLine,
                                    .up = kReach,
                                    .down = kReach,
                                    .side = kReach - 1,
                                    .step = step,
                                    .shrinks = shrinks,
                                    .differ = differ};
                    WindowSums wide(kReach), narrow(kReach);
                    FillLanes(wide.factors, 0.1f, 0.02f, 0.03f);
                    FillLanes(narrow.factors, 0.1f, 0.02f, 0.03f);
                    // Neighbouring lanes get different reaches, 0 to 5, so a lane that used
                    // another's reach would show.
                    for (int i = 0; i < kMost; ++i) wide.reach[i] = i % kReach;
                    GetWindowAdders()[1].AddUp(windows, weights, wide);
                    for (int i = 0; i < kMost; i += 8) {
                        std::copy_n(wide.reach + i, 8, narrow.reach);
                        GetWindowAdders()[0].AddUp(windows, weights, narrow);
                        auto same = [&](const float* a, const float* b) { return std::equal(b, b + 8, a + i); };
                        EXPECT_TRUE(same(wide.weights, narrow.weights));
                        EXPECT_TRUE(same(wide.colors.r, narrow.colors.r) && same(wide.colors.g, narrow.colors.g) &&
                                    same(wide.colors.b, narrow.colors.b));
                        // The narrow adder goes on to its next eight pixels. This changes windows,
                        // so the wide one has to run before the loop.
                        windows.r += 8, windows.g += 8, windows.b += 8;
                    }
                }
}
