#pragma once

#include <algorithm>
#include <cmath>

// From computed values to samples and table entries.

// The nearest whole number, halves upwards: the nudge decides them and is too small for anything else.
inline double RoundHalfUp(double value) { return std::nearbyint(value + 1.5e-8); }

// Half is added and the rest cut off: the nearest whole number for what is not negative.
inline int CutHalfUp(double value) {
    value += 0.5;
    return static_cast<int>(value);
}

// The value kept within low to high. Not-a-number becomes `low`, so the result always fits what it is meant for.
template <class T>
constexpr T Limit(T value, T low, T high) {
    return std::min(std::max(low, value), high);
}

// The entry, 0 to `last`, that lies nearest to the value.
inline int NearestEntry(double value, int last) {
    return static_cast<int>(Limit(RoundHalfUp(value), 0.0, static_cast<double>(last)));
}
