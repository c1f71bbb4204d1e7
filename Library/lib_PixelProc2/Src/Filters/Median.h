#pragma once

#include <algorithm>
#include <cmath>

inline float Median3(float a, float b, float c) {
    if (a > b) return c > a ? a : std::max(b, c);
    return c > b ? b : std::max(a, c);
}

inline float Median5(float a, float b, float c, float d, float e) {
    if (a > b) std::swap(a, b);
    if (d > e) std::swap(d, e);
    if (a > d) std::swap(a, d), std::swap(b, e);
    // The smallest but c is a. Left are b, c and d <= e, of which the second smallest is wanted.
    if (c > b) return d > b ? std::min(c, d) : std::min(b, e);
    return c > d ? std::min(c, e) : std::min(b, d);
}

// Compares floats for qsort. Values less than 1 apart count as equal.
inline int ComparFLt32(const void* a, const void* b) {
    float difference = *static_cast<const float*>(a) - *static_cast<const float*>(b);
    return static_cast<int>(std::fmin(std::fmax(difference, -2147483648.0f), 2147483520.0f));
}
