#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// How much the pixels of a single exposure vary: as its noise model says, and more in dark places, where noise is
// reduced the harder for it.
struct SensorNoise {
    FPixelProc2::ColorNoiseModelOf<double> model;
    double darkest;  // the factor for black; it falls to 1 for the brightest pixels

    // The variance of each channel. Levels below 0 count as black.
    Color8 Estimate_Noise_Variance(const Color8& color) const {
        return {At(color.r, model.r), At(color.g, model.g), At(color.b, model.b)};
    }

private:
    Float8 At(Float8 level, const FPixelProc2::NoiseModelOf<double>& noise) const {
        auto variance = [&](Double4 x) {
            Double4 v = noise.Variance(x);
            return v < 0 ? -v : v;
        };
        auto boost = [&](Double4 x) {
            Double4 dark = (14382 - x) / 14384, squared = dark * dark;
            return (darkest - 1) * (squared * squared) + 1;
        };
        Float8 whole = _mm256_floor_ps(Min8(Max8(level, AllFloat8(1)), AllFloat8(14382)));
        return InDoubles(variance, Max8(level, Float8{})) * InDoubles(boost, whole);
    }
};
