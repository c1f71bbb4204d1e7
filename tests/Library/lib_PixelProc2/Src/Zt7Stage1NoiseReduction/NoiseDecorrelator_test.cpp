/*
 * Compares the noise decorrelator with a direct version that visits one 3 x 3 window after the
 * other. Each window works out its mean and the noise to expect there, then pulls its pixels
 * towards that mean, the more strongly the better their distance is explained by noise. Windows
 * overlap and write to the same result, so their order matters. The variance comes from a fixed
 * noise model or, if frames are given, from the composed one, and a picture of gains can rescale
 * both level and distance.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

using namespace FPixelProc2;

// Window by window: each pulls the pixels that it holds, one after the other.
static ColorPicture Plain(const ColorPicture& source, const PresentFrames* frames,
                          const Picture<FPixelClassFlt32Mono>* gains = nullptr) {
    const int cols = source.GetCols(), rows = source.GetRows();
    ColorPicture result(cols, rows);
    // Windows blend into what is already there, so the result has to start as the source.
    // Distances are still measured on the untouched source.
    std::copy(source.begin(), source.end(), result.begin());
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            const float gain = gains ? gains->PixelAt(x, y)->v : 1;
            double mean[3] = {};
            for (int i = 0; i < 9; ++i)
                for (int c = 0; c < 3; ++c) mean[c] += Channel(Near(source, x + i % 3 - 1, y + i / 3 - 1), c);
            float variance[3], center[3];
            const NoiseModelOf<double> noise[] = {kChromaNoise.r, kChromaNoise.g, kChromaNoise.b};
            for (int c = 0; c < 3; ++c) {
                mean[c] /= 9;
                center[c] = static_cast<float>(mean[c]);
                // The noise is looked up at the level with the gain applied; the distances are
                // scaled by the square of the gain further down to match.
                const double level = mean[c] * gain;
                variance[c] =
                    static_cast<float>(std::abs(noise[c].c0 + noise[c].c1 * level + noise[c].c2 * (level * level)));
            }
            // With frames the variances from above are replaced, and the level they are based on
            // is the mean without the gain.
            if (frames) {
                FColorFloat32 v =
                    CalculateNoiseVar(FColorFloat32(center[0], center[1], center[2]), kComposedNoise, *frames);
                variance[0] = v.r, variance[1] = v.g, variance[2] = v.b;
            }
            // The tiny addend tips exact halves upwards: 2.5 becomes 3, where nearbyint alone
            // gives 2 in the default rounding mode.
            const double level = std::clamp(std::nearbyint((mean[0] + mean[1] + mean[2]) / 3 + 1.5e-8), 0., 14384.);
            // Grows from about 0.009 for black to about 1 at the top level, so the same distance
            // is forgiven far more readily in the dark. The exponent is the float 1.2f widened to
            // double, which is not quite 1.2.
            const auto strictness = static_cast<float>(
                std::pow(static_cast<double>(static_cast<float>(level) * 6.812652e-5f + 0.02f), double{1.2f}));
            for (int i = 0; i < 9; ++i) {
                // At the border several places of a window fall on the same pixel, which is then
                // pulled several times: the window at (0, 0) pulls its own corner four times.
                const int col = std::clamp(x + i % 3 - 1, 0, cols - 1), row = std::clamp(y + i / 3 - 1, 0, rows - 1);
                const Rgb own = *source.PixelAt(col, row);
                auto distance = [&](int c) {
                    return (Channel(own, c) - center[c]) * (Channel(own, c) - center[c]) / variance[c];
                };
                // Green is added first; another order could round differently and break the exact
                // comparison.
                const float step =
                    gain * gain * (distance(1) + distance(0) + distance(2)) * 255.875f * strictness + 0.5f;
                // The weight moves in 2048 steps from 1 down to about exp(-8). A scaled distance
                // of 1 gives entry 256 and a weight of about 0.37.
                const float entry = std::floor(std::min(step, 2047.f));
                const auto weight = static_cast<float>(std::exp(static_cast<double>(entry * -0.0039081583f)));
                for (int c = 0; c < 3; ++c) {
                    float& to = Channel(*result.PixelAt(col, row), c);
                    // Later windows count more, as each pull halves what was there before. Away
                    // from the border a pixel is pulled nine times, which leaves 1/512 of the
                    // starting value.
                    to = 0.5f * ((1 - weight) * Channel(own, c) + weight * center[c]) + 0.5f * to;
                }
            }
        }
    return result;
}

TEST(NoiseDecorrelator, ComesToTheSameBitsAsWindowByWindow) {
    float keys[15] = {1, 4};
    // Only two keys are in use; no finite value exceeds the others.
    std::fill(keys + 2, keys + 15, std::numeric_limits<float>::max());
    const double ratios[15] = {1, 4};
    const std::vector<double> taper(65536, 0.5);
    const PresentFrames frames = CalculateVarCurrent({keys, ratios, taper.data(), taper.data()});
    // The small sizes have windows that consist largely of repeated border pixels.
    for (auto [cols, rows] : {std::pair{33, 40}, {8, 2}, {1, 1}, {5, 1}, {1, 6}}) {
        const ColorPicture source = Scene(cols, rows, 15);
        // The cast gives both entries the same type, without which the list could not be deduced.
        for (const PresentFrames* composed : {static_cast<const PresentFrames*>(nullptr), &frames}) {
            ColorPicture result(cols, rows);
            NDCR(result, source, composed);
            EXPECT_TRUE(Same(result, Plain(source, composed))) << cols << " x " << rows;
        }
    }
}

TEST(NoiseDecorrelator, KnowsGainsThatWereTakenOut) {
    const ColorPicture source = Scene(33, 40, 15);
    auto gains = Paint<FPixelClassFlt32Mono>(33, 40, Noise(0.25, 4));
    std::fill_n(gains.GetRowPtr(20), 33, FPixelClassFlt32Mono{0});  // where every distance counts as noise
    ColorPicture result(33, 40);
    NDCR(result, source, nullptr, &gains);
    const ColorPicture expected = Plain(source, nullptr, &gains);
    for (size_t i = 0; i < result.Count(); ++i)
        for (int c = 0; c < 3; ++c)  // a weight may fall on the next step of its table
            ASSERT_NEAR(Channel(result.begin()[i], c), Channel(expected.begin()[i], c), 0.2) << i;
}
