#pragma once

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// What noise does to a sample, by how far it is from white: 400 levels in the dark, 20 in the highlights.
template <class T>
T NoiseInDetail(T dark) {
    return dark * dark * (dark * dark) * 380 + 20;
}

// How far eight samples of a channel lie from the mean of the 3 x 3 around each of them, beyond what noise does.
inline Float8 ColorDetail(Float8 value, Float8 sumOfNine, float gain) {
    constexpr int kBright = 16384;
    const Float8 difference = value - Divide8(sumOfNine, 9);
    const Float8 dark = 1 - RoundHalfUp8(Min8(Divide8(value, gain), AllFloat8(kBright - 1))) / kBright;
    const Float8 beyond =
        Min8(Min8(Max8(Abs8(difference) - NoiseInDetail(dark), Float8{}), AllFloat8(1200)), 0.1f * value);
    return difference < 0 ? -beyond : beyond;
}
