/*
 * Checks the noise variance expected of a composed pixel against a sum written out by hand.
 * CalculateVarCurrent first picks the present frames out of fifteen slots, then CalculateNoiseVar
 * combines their noise at a given level, for one value or for a colour. The two weight tables
 * decide how much each frame counts.
 */
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

using namespace FPixelProc2;

constexpr float kAbsent = std::numeric_limits<float>::max();

TEST(FrameNoise, OfACompositionIsTheWeightedMeanOfItsFrames) {
    std::vector<double> high(65536, 0.25), low(65536, 0.5);
    high[0] = low[0] = 1e-3;
    const NoiseModelOf<double> model = {20, 0.5, 1e-6};
    // A lone frame counts fully, without the tables. Otherwise the first takes its weight from
    // `high`, the last from `low`, and one between them the product of both. Slots with kAbsent or
    // NAN are passed over, so their ratio of 9 must not show. No frame at all counts as one of
    // ratio 1.
    struct {
        std::vector<std::pair<float, double>> frames;  // key, ratio
        float level;
        std::vector<std::pair<double, double>> present;  // ratio, weight by the tables
    } cases[] = {
        {{{1.f, 1}}, 1000, {{1, 1}}},
        {{{kAbsent, 9}, {NAN, 9}, {2.f, 2}}, 1000, {{2, 1}}},
        {{{1.f, 1}, {kAbsent, 9}, {4.f, 4}, {8.f, 8}}, 1000, {{1, 0.25}, {4, 0.25 * 0.5}, {8, 0.5}}},
        {{{1.f, 1}, {4.f, 4}}, -20, {{1, 1e-3}, {4, 1e-3}}},
        {{}, 1000, {{1, 1}}},
    };
    for (const auto& c : cases) {
        float keys[15];
        double ratios[15] = {};
        std::fill(keys, keys + 15, kAbsent);
        for (size_t i = 0; i < c.frames.size(); ++i) std::tie(keys[i], ratios[i]) = c.frames[i];
        const PresentFrames frames = CalculateVarCurrent({keys, ratios, high.data(), low.data()});

        double sum = 0, weights = 0;
        for (auto [ratio, weight] : c.present) {
            // The noise is taken at the frame's own level and grows with the square of its ratio.
            // At level 1000, ratio 1 gives 521 and ratio 4 gives (20 + 125 + 0.0625) * 16 = 2321.
            const double x = c.level / ratio, variance = (20 + 0.5 * x + 1e-6 * x * x) * ratio * ratio;
            sum += weight;  // its part is 1 / variance
            weights += weight / variance;
        }
        EXPECT_FLOAT_EQ(CalculateNoiseVar(c.level, model, frames), static_cast<float>(sum / weights));
        const FColorFloat32 color = CalculateNoiseVar(FColorFloat32(c.level), {model, model, model}, frames);
        EXPECT_FLOAT_EQ(color.g, static_cast<float>(sum / weights));
    }
}

TEST(FrameNoise, WeighsFramesByTheBrightestAndTheDarkestChannel) {
    std::vector<double> high(65536, 1), low(65536, 1);
    high[8000] = 0;  // the first frame is clipped there
    low[25] = 0;     // and the second one black
    const float keys[15] = {1,       4,       kAbsent, kAbsent, kAbsent, kAbsent, kAbsent, kAbsent,
                            kAbsent, kAbsent, kAbsent, kAbsent, kAbsent, kAbsent, kAbsent};
    const double ratios[15] = {1, 4};
    const NoiseModelOf<double> flat = {1, 0, 0};
    const PresentFrames frames = CalculateVarCurrent({keys, ratios, high.data(), low.data()});
    // The brightest channel, 8000, hits the zero in `high`, so just the second frame is left, with
    // 1 * 4 * 4 = 16 for all channels.
    EXPECT_EQ(CalculateNoiseVar(FColorFloat32(500, 8000, 900), {flat, flat, flat}, frames), FColorFloat32(16, 16, 16));
    // The darkest channel, 100, is 100 / 4 = 25 in the second frame, where `low` is zero, so the
    // first frame's 1 remains.
    EXPECT_EQ(CalculateNoiseVar(FColorFloat32(500, 7000, 100), {flat, flat, flat}, frames), FColorFloat32(1, 1, 1));
}
