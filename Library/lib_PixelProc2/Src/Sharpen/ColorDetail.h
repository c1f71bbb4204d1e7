#pragma once

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// What noise does to a sample of that level, a whole number up to the last one: 400 in the dark, 20 in the highlights.
constexpr int kLastNoiseLevel = 16383;
template <class T>
T NoiseInDetail(T level) {
    const T dark = 1 - level / (kLastNoiseLevel + 1);
    return dark * dark * (dark * dark) * 380 + 20;
}

// How far eight samples of a channel lie from the mean of the 3 x 3 around each of them, beyond what noise does.
inline Float8 ColorDetail(Float8 value, Float8 sumOfNine, float gain) {
    const Float8 difference = value - Divide8(sumOfNine, 9);
    const Float8 noise = NoiseInDetail(RoundHalfUp8(Min8(Divide8(value, gain), AllFloat8(kLastNoiseLevel))));
    const Float8 beyond = Min8(Min8(Max8(Abs8(difference) - noise, Float8{}), AllFloat8(1200)), 0.1f * value);
    return difference < 0 ? -beyond : beyond;
}
