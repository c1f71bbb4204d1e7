#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The brightness, 0 to 32767, that each of these shares of the pixels does not exceed. The area's right column and
// bottom row count, as far as the picture reaches. An area without pixels gives zeros.
template <class Pixel>  // 48RGB, 48SRGB
std::vector<int16_t> CalcHist(const FPixmapTemplate<Pixel>& image, const FRect& area, std::span<const float> shares);
