#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// What the largest channel of each pixel tells.
struct BrightestChannels {
    std::vector<int16_t> m_aPercentiles;
    FColorInt m_Most;  // the largest sample of each channel
};

// The brightness, 0 to 32767, that each of these shares of the pixels does not exceed. The area's right column and
// bottom row count, as far as the picture reaches, but nothing within `margin` of its edges. An area without pixels
// gives zeros. `brightest` may be null.
template <class Pixel>  // 48RGB, 48SRGB
std::vector<int16_t> CalcHist(const FPixmapTemplate<Pixel>& image, const FRect& area, std::span<const float> shares,
                              int margin = 0, BrightestChannels* brightest = nullptr);
