#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The mean colour of an area inside the picture; not-a-number for an area without pixels. The blue channel of
// monochrome pictures may hold film grain, so red is answered for it.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMean(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome);

// The mean colour around a point, `halfSize` pixels to each side as far as the area reaches. The area begins at the
// picture's corner; the point is told in fractions of it.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<Pixel>& image, const FRect& area, float yFraction,
                                    float xFraction, int halfSize, bool monochrome);
