#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Brightness below which a share of the pixels lies, 0 to 32767, for each of the shares.
struct Percentiles {
    std::vector<int16_t> m_aMaximum;  // of the largest channel
    std::vector<int16_t> m_aMean;     // of the channels' mean
    FColorInt m_ciHighest;            // value of each channel
};

// Measures the area, its right column and bottom row included as far as the picture reaches, less a margin on all
// sides.
template <class Pixel>  // 48RGB, 48SRGB
Percentiles CalcHist(const FPixmapTemplate<Pixel>& image, const FRect& area, std::span<const float> shares,
                     int margin = 0);
