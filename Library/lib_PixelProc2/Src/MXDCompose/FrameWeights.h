#pragma once

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

// How much the pixels of a frame count in a composition, by their level: little where the frame nears its clipping
// point, which counts for all frames but the last, and where it is dark, for all but the first.

inline constexpr int kFrameWeights = 65536;  // in a table, one a level

// `gain` is the sensor's, against ISO 100: levels are divided by it, so its clipping point lies lower.
void MakeFrameWeights(double satLevel, double gain, double* high, double* low);

// Levels outside the table read its ends.
inline Double4 FrameWeightsAt(const double* weights, Double4 level) {
    const Int4 entry = ToInt4(Limit(level, 0, kFrameWeights - 1));
    return Double4{weights[entry[0]], weights[entry[1]], weights[entry[2]], weights[entry[3]]};
}
