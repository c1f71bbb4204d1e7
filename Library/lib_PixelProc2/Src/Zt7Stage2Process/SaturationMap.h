#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Marks the pixels of the rows `firstRow` to `lastRow` (inclusive) whose green is clipped: 1 there and where `previous`
// is 1 or more, else 0. The first row and the outer columns stay as they are. The gains are those of the white balance
// and the capture's ISO gain.
void CreateSatMap(const FPixmapTemplate<FPixelClassFlt32Mono>& map, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                  const FPixmapTemplate<FPixelClassFlt32Mono>& previous, const FColorFloat& gains, float isoGain,
                  int firstRow, int lastRow);
