#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Prints the smallest, largest and mean whole values of each channel, leaving out `margin` pixels on every side.
// Without a listener to the debug print it doesn't look at the picture.
void ReportStatsX(const char* label, const FPixmapTemplate<FPixelClassFlt32RGB>& image, int margin);
void ReportStatsX(const char* label, const FPixmapTemplate<FPixelClass48SRGB>& image, int margin);
