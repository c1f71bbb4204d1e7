#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// At wide apertures the blue plane shows a pattern of fine lines, across and down. Takes it out in place, as far as
// `strength` says, from 0 to 1, and spares fine structure of the picture itself. `gain` is the sensor's, against ISO
// 100. Pixels beside the lines keep their bits. With less than 8 bytes of work memory a pixel the plane stays as it is.
void BPatternCorrection(FPixmapTemplate<FPixelClassFlt32Mono>& plane, float strength, float gain, MEM_INFO& memory);
