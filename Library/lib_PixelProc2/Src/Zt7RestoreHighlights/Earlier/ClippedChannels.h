#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// How the highlight restorations of earlier cameras tell clipped channels from the others. No stage needs it.

// A bit for each channel that clips.
struct Clipped {
    enum : uint8_t { Red = 1, Green = 2, Blue = 4, All = 7 };
};

struct WeightedColor {
    FColorFloat32 color;
    float weight;
};

// How much a colour is like the pixel in the channels that don't clip: 1 if they are the same.
double GetLikeness(const FColorFloat32& pixel, int clipped, const FColorFloat32& color);

// The pixel with clipped channels, not all three, that stand to the others as they do in the colours. They are not
// finite when no colour has any weight.
FColorFloat32 EstimateClipped(const FColorFloat32& pixel, int clipped, std::span<const WeightedColor> colors);
