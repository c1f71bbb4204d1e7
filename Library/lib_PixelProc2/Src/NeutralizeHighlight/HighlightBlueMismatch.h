#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Right of highlights every other pixel of the blue plane can come out too dark, row after row. Fills them from above
// and below where that repeats, in place. The area counts in chroma pixels.
void HighlightBlueMismatch(FPixmapTemplate<FPixelClassFlt32Mono>& plane, uint32_t cameraType, const FRect& area);

}  // namespace FPixelProc2
