/*
 * Checks the noise variance per channel, a quadratic in the level times a boost that fades out
 * towards the brightest levels.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/SensorNoise.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(SensorNoise, IsBoostedInTheDark) {
    const SensorNoise noise{{{100, 0.5, 1e-6}, {50, 0.25, -1e-6}, {10, 0, 0}}, 32};
    // The entry is the whole part of the level, limited to 1 to 14382.
    for (auto [level, entry] :
         {std::pair{-5.f, 1}, {0.f, 1}, {1.9f, 1}, {2000.5f, 2000}, {14382.f, 14382}, {60000.f, 14382}}) {
        // Falls from nearly 32 at entry 1 to exactly 1 at 14382.
        const auto boost = static_cast<float>(31 * std::pow((14382 - entry) / 14384., 4) + 1);
        // Negative levels count as 0, but high ones aren't capped here: 60000 enters the quadratic
        // in full.
        const double x = std::max(level, 0.f);
        const Color8 variance = noise.Estimate_Noise_Variance(AllColor8({level, level, level}));
        EXPECT_FLOAT_EQ(variance.r[0], static_cast<float>(100 + 0.5 * x + 1e-6 * x * x) * boost) << level;
        EXPECT_FLOAT_EQ(variance.g[3], static_cast<float>(50 + 0.25 * x - 1e-6 * x * x) * boost) << level;
        EXPECT_FLOAT_EQ(variance.b[7], 10 * boost) << level;
    }
}
