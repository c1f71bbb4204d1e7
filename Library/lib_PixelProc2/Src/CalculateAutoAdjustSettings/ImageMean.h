#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The mean colour of an area inside the picture; not-a-number for an empty one. In monochrome pictures blue holds
// something else, and red is answered for it.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMean(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome);

// The mean colour of up to 2 x halfSize + 1 pixels each way around a point, told in fractions of an area that begins at
// the picture's corner.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<Pixel>& image, const FRect& area, float yFraction,
                                    float xFraction, int halfSize, bool monochrome);
