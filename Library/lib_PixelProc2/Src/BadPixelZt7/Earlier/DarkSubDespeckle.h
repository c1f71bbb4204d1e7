#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Writes the median of the 3 x 3 samples around each one, channel by channel; the outermost rows and columns of the
// target stay. The pictures have one size and don't overlap. No stage needs it: it serves other
// callers.
template <class Pixel>  // Flt32RGB, Flt32Mono
void DarkSubDespeckle(FPixmapTemplate<Pixel>& target, const FPixmapTemplate<Pixel>& source);

}  // namespace FPixelProc2
