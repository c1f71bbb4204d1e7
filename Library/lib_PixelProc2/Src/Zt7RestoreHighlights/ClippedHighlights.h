#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Rebuilds what clips from the sensor's highlight pixels, which are less sensitive, in place and inside `area`. From a
// level of 11000 on a pixel turns into the mean of those around it that it may well be; at 14000 nothing of it is left.
//
// `highlightPixels` holds them side by side, one for each 16 columns and 4 rows; those too bright to have a colour
// become grey. Takes 12 bytes of memory for each pixel of the image.
void OECVer3(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& highlightPixels,
             const FColorFloat32& wbGain, const FRect& area, MEM_INFO& memory);
