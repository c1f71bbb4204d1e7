#pragma once

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// What else the module offers, though no stage needs it.

// How much of a residual to take: 1 for the brightest colours, less in the dark, by a limit in percent.
inline float GetResidualMixing(const FColorFloat32& color, float gain, float limit) {
    const float level = std::clamp(std::max({color.r, color.g, color.b}) / gain, 448.0f, 28672.0f);
    const float lacking = std::max(0.0f, 28672 / level * 100 - 100);
    return 1 - std::min(lacking, limit) / limit;
}

inline FColorFloat MAXVAL(const FColorFloat32& color, float least) {
    return FColorFloat32(std::max(color.r, least), std::max(color.g, least), std::max(color.b, least));
}
