#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The mean colour of an area inside the picture; not-a-number for an area without pixels. The blue channel of
// monochrome pictures may hold film grain, so red is answered for it.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMean(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome);
// Of what two areas share.
template <class Pixel>
FColorFloat CalculateImageMean(const FPixmapTemplate<Pixel>& image, const FRect& a, const FRect& b, bool monochrome) {
    return CalculateImageMean(image, Common(a, b), monochrome);
}

// The mean colour around a point, `halfSize` pixels to each side as far as the area reaches. The point is told in
// fractions of the area. The picture shows the area from its corner on, or from `origin` columns and rows further.
template <class Pixel>  // 48RGB, 48SRGB
FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<Pixel>& image, const FRect& area, float yFraction,
                                    float xFraction, int halfSize, bool monochrome, const FPoint& origin = {});
