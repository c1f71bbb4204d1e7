#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The share that each channel has in a monochrome picture: the weights by their sum, or equal parts when that is 0.
FColorFloat MixingShares(const FColorFloat& weights);

// For monochrome pictures: every pixel becomes one weighted sum of its channels.
void XDoColorMixing(const FPixmapTemplate<FPixelClass48RGB>& image, const FColorFloat& weights);
