#pragma once

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// Hue (0 to below 1, red first), saturation and value, in the channels r, g and b. Greys have hue and saturation 0.
inline FColorFloat32 RGB2HSV(const FColorFloat32& rgb) {
    float high = std::max(rgb.r, std::max(rgb.g, rgb.b));
    float range = high - std::min(rgb.r, std::min(rgb.g, rgb.b));
    if (range == 0) return {0, 0, high};
    float hue;
    if (rgb.r == high) {
        hue = (rgb.g - rgb.b) / range;
        if (hue < 0) hue += 6;
        if (hue >= 6) hue = 0;  // from just below 0
    } else if (rgb.g == high) {
        hue = (rgb.b - rgb.r) / range + 2;
    } else {
        hue = (rgb.r - rgb.g) / range + 4;
    }
    return {hue * 0.16666667f, range / high, high};
}

inline FColorFloat32 HSV2RGB(const FColorFloat32& hsv) {
    float chroma = hsv.g * hsv.b, hue = hsv.r * 6, grey = hsv.b - chroma;
    double rest = hue - 2 * std::trunc(hue / 2.0);  // fmod(hue, 2), which takes much longer
    auto second = static_cast<float>((1 - std::abs(rest - 1)) * chroma);
    auto color = [grey](float r, float g, float b) { return FColorFloat32(r + grey, g + grey, b + grey); };
    if (hue < 1) return color(chroma, second, 0);
    if (hue < 2) return color(second, chroma, 0);
    if (hue < 3) return color(0, chroma, second);
    if (hue < 4) return color(0, second, chroma);
    if (hue < 5) return color(second, 0, chroma);
    if (hue < 6) return color(chroma, 0, second);
    return color(0, 0, 0);
}
