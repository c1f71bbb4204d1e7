#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Pulls highlight pixels that leave the range of their surroundings by more than noise back to it, each channel and
// each of their four blue samples by itself, in place. Where anything around them clips they stay. The blue plane has
// twice the columns and rows of the chroma picture. No stage needs it: Zt7HPRemoval is what the engines do.
void DespeckleHighlightPixels(FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                              FPixmapTemplate<FPixelClassFlt32Mono>& blue);

}  // namespace FPixelProc2
