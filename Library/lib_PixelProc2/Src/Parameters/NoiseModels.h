#pragma once

#include <cmath>

namespace FPixelProc2 {

// How much a sample of a value varies: variance = c0 + c1 |v| + c2 v^2, in raw levels above black. The numbers stand
// here in double precision; the defect chain works with them in single precision.
template <class T>
struct NoiseModelOf {
    T c0, c1, c2;

    // Of |v|; also for several values side by side.
    template <class V>
    constexpr V Variance(V size) const {
        return c0 + c1 * size + c2 * (size * size);
    }
    T Deviation(T v) const { return std::sqrt(Variance(std::fabs(v))); }

    // The model of a sum of n samples' worth of variance (n = 4: a pixel of the full grid seen from the half one).
    constexpr NoiseModelOf operator*(T n) const { return {c0 * n, c1 * n, c2 * n}; }
    constexpr operator NoiseModelOf<float>() const requires(sizeof(T) > sizeof(float)) {
        return {static_cast<float>(c0), static_cast<float>(c1), static_cast<float>(c2)};
    }
};

template <class T>
struct ColorNoiseModelOf {
    NoiseModelOf<T> r, g, b;

    constexpr ColorNoiseModelOf operator*(T n) const { return {r * n, g * n, b * n}; }
    constexpr operator ColorNoiseModelOf<float>() const requires(sizeof(T) > sizeof(float)) { return {r, g, b}; }
};
using NoiseModel = NoiseModelOf<float>;
using ColorNoiseModel = ColorNoiseModelOf<float>;

inline constexpr NoiseModelOf<double> kBluePlaneNoise = {20.843, 0.4342, 8.0e-7};
inline constexpr ColorNoiseModelOf<double> kChromaNoise = {
    {24.362, 0.04835, -1.25e-7}, {15.16425, 0.0275, -5e-8}, {1.3026875, 0.0271375, 5e-8}};
// Of a composition of several frames.
inline constexpr NoiseModelOf<double> kComposedBluePlaneNoise = {98.1168, 0.54556, 6.1896e-5};
inline constexpr ColorNoiseModelOf<double> kComposedNoise = {
    {302.25516, 0.25684, 7.6665e-6}, {156.5858, 0.22657, 7.9716e-6}, {24.5292, 0.13639, 1.5474e-5}};

}  // namespace FPixelProc2
