#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Restores clipped highlights in an area, its last row and column included, in place. Clipped blue is told from green,
// as both relate in bright pixels of the area whose blue is sound; then pixels turn grey, at the level of their red,
// the more the brighter than `threshold` they are and the more clips around them.
//
// `clipped` has the picture's size and is not 0 in channels that clip; single ones are cleared. No stage needs it: it
// serves earlier cameras.
void Zt6RestoreHighlights(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass24RGB>& clipped,
                          double threshold, const FRect& area);

}  // namespace FPixelProc2
