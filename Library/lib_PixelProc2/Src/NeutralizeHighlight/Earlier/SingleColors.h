#pragma once

#include <algorithm>
#include <type_traits>
#include <utility>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// Small tools for one colour at a time, for the highlight restoration of earlier cameras and for other callers. No
// stage needs them.

namespace FPixelProc2 {

inline float DetectMinValue(const FColorFloat32& c) { return std::min({c.r, c.g, c.b}); }

// The matrix has nine coefficients, row by row.
inline FColorFloat32 ConvertColorSpace(const FColorFloat32& c, const float* m) {
    return {m[0] * c.r + m[1] * c.g + m[2] * c.b, m[3] * c.r + m[4] * c.g + m[5] * c.b,
            m[6] * c.r + m[7] * c.g + m[8] * c.b};
}

// Limit a value, or each channel of a colour. The lower bound wins.
template <class Bound>
float ClippingData(float value, Bound low, Bound high) {
    return std::max(static_cast<float>(low), std::min(static_cast<float>(high), value));
}
template <class Bound>
FColorFloat32 ClippingData(const FColorFloat32& c, Bound low, Bound high) {
    return {ClippingData(c.r, low, high), ClippingData(c.g, low, high), ClippingData(c.b, low, high)};
}
template <class Bound>
FColorFloat32 ClippingData(const FColorFloat32& c, Bound low) {
    const auto least = static_cast<float>(low);
    return {std::max(least, c.r), std::max(least, c.g), std::max(least, c.b)};
}

// Orders the channels among themselves.
template <class Color>  // FColorInt, FColorFloat32
void SortRGBDescend(Color& c) {
    if (c.r < c.g) std::swap(c.r, c.g);
    if (c.g < c.b) std::swap(c.g, c.b);
    if (c.r < c.g) std::swap(c.r, c.g);
}
inline void SortRGBAscend(FColorInt& c) {
    SortRGBDescend(c);
    std::swap(c.r, c.b);
}

// Takes the pixel so far, 0 to 1, towards the grey of its darkest channel; the gains are its white balance.
inline void NeutralizeFailingPixel(FColorFloat32& pixel, float amount, const FColorFloat32& gains) {
    const FColorFloat32 balanced = pixel * gains;
    const FColorFloat32 grey(DetectMinValue(balanced) * amount);
    pixel = (balanced * FColorFloat32(1 - amount) + grey) / gains;
}

}  // namespace FPixelProc2
