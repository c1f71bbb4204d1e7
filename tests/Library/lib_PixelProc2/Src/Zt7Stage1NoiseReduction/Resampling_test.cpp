/*
 * Checks the resampling of pictures against a plain separable version that takes a list of source
 * positions and weights for each target position. Halving and doubling must match it exactly,
 * while other scales may differ slightly. Further tests compare the computed parameters with the
 * ready-made ones for 0.5 and 2, and check which scales and sources are refused.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

#include <gtest/gtest.h>

#include <tuple>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

// Separable: each sample comes from the same taps across and down.
static ColorPicture Plain(const ColorPicture& source, int cols, int rows, auto taps) {
    // Weighs one source row across. The caller below then weighs such rows down, with the rows
    // clamped to the picture.
    auto line = [&](int x, int sourceRow, int c) {
        float sum = 0;
        for (auto [at, weight] : taps(x)) sum += weight * Channel(Near(source, at, sourceRow), c);
        return sum;
    };
    return ByPixel(cols, rows, [&](int x, int y) {
        Rgb color = {};
        for (int c = 0; c < 3; ++c)
            for (auto [at, weight] : taps(y))
                Channel(color, c) += weight * line(x, std::clamp(at, 0, source.GetRows() - 1), c);
        return color;
    });
}

TEST(ResampleImage, HalvesAndDoublesAroundPixelCentres) {
    using Taps = std::vector<std::pair<int, float>>;
    // Target pixel i lies between source pixels 2i and 2i + 1, which get 3/8 each, and the next
    // ones outside get 1/8. Pixel 3 reads 5 to 8.
    auto half = [](int i) {
        return Taps{{2 * i - 1, 0.125f}, {2 * i, 0.375f}, {2 * i + 1, 0.375f}, {2 * i + 2, 0.125f}};
    };
    // The centre of target pixel i lies at i / 2 - 0.25 in the source. Pixel 4 lies at 1.75 and
    // takes a quarter of 1 and three quarters of 2; pixel 5 lies at 2.25 and takes three quarters
    // of 2 and a quarter of 3.
    auto twice = [](int i) {
        return i % 2 ? Taps{{i / 2, 0.75f}, {i / 2 + 1, 0.25f}} : Taps{{i / 2 - 1, 0.25f}, {i / 2, 0.75f}};
    };
    for (auto [cols, rows] : {std::pair{19, 45}, {8, 9}, {1, 2}}) {
        const ColorPicture source = Scene(cols, rows);
        // The targets are deliberately not exactly half or double the size: one column and row
        // more than the rounded half, and one column less but one row more than the double.
        ColorPicture smaller((cols + 1) / 2 + 1, (rows + 1) / 2 + 1), larger(2 * cols - 1, 2 * rows + 1);
        ResampleImage(smaller, source, kHalfSize);
        EXPECT_TRUE(Same(smaller, Plain(source, smaller.GetCols(), smaller.GetRows(), half)));
        ResampleImage(larger, source, kDoubleSize);
        EXPECT_TRUE(Same(larger, Plain(source, larger.GetCols(), larger.GetRows(), twice)));
    }
}

TEST(ResampleImage, WeighsTheSourceByHowNearItsPixelsLieAtAnyScale) {
    for (float scale : {0.125f, 0.3f, 1 / 3.f, 0.75f, 1.f, 1.5f, 3.07f, 5.125f}) {
        const ResampleParams params = ComputeResampleParams(scale);
        const ColorPicture source = Scene(41, 37);
        auto taps = [scale](int i) {
            // Maps the centre of the target pixel into the source. When shrinking, the triangle
            // widens with the scale: at 0.125 it reaches 8 source pixels to either side, while
            // from 1 upwards it reaches one, which is linear interpolation.
            const double place = (i + 0.5) / scale - 0.5, density = std::min(scale, 1.f);
            std::vector<std::pair<int, float>> all;
            double sum = 0;
            // The first pass only sums the weights, so that the second can scale them to a total
            // of 1. The range is wide enough for the largest reach beyond a side of 41 pixels.
            for (int at = -20; at < 70; ++at) sum += std::max(0., 1 - std::abs(at - place) * density);
            for (int at = -20; at < 70; ++at)
                if (const double weight = 1 - std::abs(at - place) * density; weight > 0)
                    all.emplace_back(at, static_cast<float>(weight / sum));
            return all;
        };
        ColorPicture result(static_cast<int>(41 * scale), static_cast<int>(37 * scale));
        ResampleImage(result, source, params);
        const ColorPicture expected = Plain(source, result.GetCols(), result.GetRows(), taps);
        for (size_t i = 0; i < result.Count(); ++i)
            for (int c = 0; c < 3; ++c)
                ASSERT_NEAR(Channel(result.begin()[i], c), Channel(expected.begin()[i], c), 0.05) << scale << ' ' << i;
    }
}

TEST(ResampleImage, KnowsTheUsualScalesByHeart) {
    for (auto [scale, known] : {std::pair{0.5f, &kHalfSize}, {2.f, &kDoubleSize}}) {
        const ResampleParams params = ComputeResampleParams(scale);
        // All parts have to be equal without tolerance, so that computed parameters can stand in
        // for the known ones.
        EXPECT_EQ(std::tie(params.taps, params.phases, params.start),
                  std::tie(known->taps, known->phases, known->start));
        for (int phase = 0; phase < known->phases; ++phase) {
            EXPECT_EQ(params.step[phase], known->step[phase]);
            EXPECT_TRUE(std::ranges::equal(params.weights[phase], known->weights[phase]));
        }
    }
    // The positions for 7.31 don't repeat after a few pixels; such a scale gets 64 phases.
    EXPECT_EQ(ComputeResampleParams(7.31f).phases, 64);
    // Just below 0.125, the smallest scale that the test above resamples with.
    EXPECT_THROW(ComputeResampleParams(0.12f), FExceptionPixelProc2);
}

TEST(ResampleImage, RefusesASourceWithoutPixels) {
    // Either dimension being zero is enough to be refused, as there is no border pixel to repeat.
    const ColorPicture target(4, 4);
    EXPECT_THROW(ResampleImage(target, ColorPicture(0, 3), kDoubleSize), FExceptionPixelProc2);
    EXPECT_THROW(ResampleImage(target, ColorPicture(3, 0), kDoubleSize), FExceptionPixelProc2);
}
