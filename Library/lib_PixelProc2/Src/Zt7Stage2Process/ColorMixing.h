#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// The share that each channel has in a monochrome picture: the weights by their sum, or equal parts when that is 0.
FColorFloat MixingShares(const FColorFloat& weights);

// Band function for monochrome pictures: every pixel of the first map, a 48RGB picture, becomes one weighted sum of its
// channels. The parameter is an FColorFloat of weights.
void XDoColorMixing(void* record);
