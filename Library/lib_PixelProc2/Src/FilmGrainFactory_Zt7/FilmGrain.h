#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Film grain of black-and-white pictures. Their channels are equal, so the third one carries the grain to the output:
// 32767 and the grain in thousandths, in 16 bits.
//
// The grain of a pixel depends only on its place in the whole image, on the settings and on `seed`; `origin` tells
// where in the image the picture's corner lies. Only the picture's outermost pixels differ. Size and softness go from
// 0 to 1.
void InsertGrains(const FPixmapTemplate<FPixelClass48RGB>& image, FPoint origin, double size, double softness,
                  uint32_t seed);

// Fills the third channel with the first one again.
template <class Pixel>  // 48RGB, 48SRGB
void RemoveGrains(const FPixmapTemplate<Pixel>& image);
