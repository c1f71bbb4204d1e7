#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Coloured dots that the other filters left: the colour differences U and V of every pixel are kept within what its 7 x
// 7 neighbours span, the most extreme one at each end not counted. Reads a picture in YUV and writes the rows
// `firstRow` to `lastRow` (inclusive) of another one in RGB; what is no finite colour becomes black.
void YUVMedian(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& yuv,
               int firstRow, int lastRow);
