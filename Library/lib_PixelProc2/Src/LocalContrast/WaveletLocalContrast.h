#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

namespace FPixelProc2 {

// Raises the local contrast of a picture's lightness (CIE L*) on six scales, by up to 35 %; colours stay. In place, in
// the active image alone.
//
// With less than 6 bytes for each pixel of the whole picture free, its sides rounded up to 128, the picture stays as
// it is, and so it does when the request is cancelled before the work begins.
void Zt7LCE_DWT(FPixmapTemplate<FPixelClass48RGB> image, LCEData settings, MEM_INFO& memory);

}  // namespace FPixelProc2
