#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Takes purple and blue fringes off strong edges, in place: there green is smoothed, the more the farther from the
// picture's centre, and blue to purple pixels lose colour. What lies outside `area` stays as it is.
//
// Takes 4 bytes of memory for each pixel.
void Zt7PurpleFringeCorr(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat32& wbGain, const FRect& area,
                         const FColorMatrix& matrix, MEM_INFO& memory);
