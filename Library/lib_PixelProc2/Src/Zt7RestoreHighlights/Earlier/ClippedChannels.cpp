/*
 * Scores how near a colour is to a pixel, and fills in clipped channels from weighted colours.
 * Both read bit c of `clipped` as entry c of kChannels, so that order has to match the bits of
 * Clipped.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/ClippedChannels.h"

static constexpr float FColorFloat32::*kChannels[] = {&FColorFloat32::r, &FColorFloat32::g, &FColorFloat32::b};

double GetLikeness(const FColorFloat32& pixel, int clipped, const FColorFloat32& color) {
    double distance = 1;
    for (int c = 0; c < 3; ++c) {
        const double difference = color.*kChannels[c] - pixel.*kChannels[c];
        if (!(clipped >> c & 1)) distance += difference * difference;
    }
    // The distance starts at 1, so this never divides by zero.
    return 1 / distance;
}

FColorFloat32 EstimateClipped(const FColorFloat32& pixel, int clipped, std::span<const WeightedColor> colors) {
    float total = 0;
    for (const WeightedColor& c : colors) total += c.weight;
    FColorFloat32 estimate = pixel;
    for (int c = 0; c < 3; ++c) {
        if (!(clipped >> c & 1)) continue;
        float sum = 0, good = 0;
        for (int k = 0; k < 3; ++k) {
            if (clipped >> k & 1) continue;
            for (const auto& [color, weight] : colors)
                sum += color.*kChannels[c] / color.*kChannels[k] * (weight / total) * pixel.*kChannels[k];
            ++good;
        }
        // Each unclipped channel makes one prediction; 200 from green and 220 from blue give 210.
        estimate.*kChannels[c] = sum / good;
    }
    return estimate;
}
