#pragma once

#include "Library/lib_PixelProc2/Src/FColor.h"

namespace FPixelProc2 {

// How much a sample of a value varies: variance = c0 + c1 |v| + c2 v^2, in raw levels above black.
struct NoiseModel {
    float c0, c1, c2;

    // The model of a sum of n samples' worth of variance (n = 4: a pixel of the full grid seen from the half one).
    constexpr NoiseModel operator*(float n) const { return {c0 * n, c1 * n, c2 * n}; }
};

struct ColorNoiseModel {
    NoiseModel r, g, b;

    constexpr ColorNoiseModel operator*(float n) const { return {r * n, g * n, b * n}; }
};

inline constexpr NoiseModel kBluePlaneNoise = {20.843f, 0.4342f, 8.0e-7f};
inline constexpr ColorNoiseModel kChromaNoise = {
    {24.362f, 0.04835f, -1.25e-7f}, {15.16425f, 0.0275f, -5e-8f}, {1.3026875f, 0.0271375f, 5e-8f}};
// Of a composition of several frames.
inline constexpr ColorNoiseModel kComposedNoise = {
    {302.25516f, 0.25684f, 7.6665e-6f}, {156.5858f, 0.22657f, 7.9716e-6f}, {24.5292f, 0.13639f, 1.5474e-5f}};

}  // namespace FPixelProc2
