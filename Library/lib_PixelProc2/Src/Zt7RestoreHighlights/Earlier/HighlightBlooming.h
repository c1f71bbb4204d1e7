#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// The blooming correction of the restoration's first version, which no stage uses: BloomingCorrection.h is what the
// engines do.
//
// Pixels at and beside clipped green become grey, the more of it is around them; `weights`, of the picture's size,
// tells how much, 0 to 255. `blueOnly`: blue tells how bright that grey is, else the mean of all channels. The two
// outermost rows and columns stay. Takes a byte of memory for each pixel.
void Zt7HighightBloomingCorrection(FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                   FPixmapTemplate<FPixelClass8Mono>& weights, const FColorFloat32& wbGain,
                                   float isoGain, bool blueOnly, MEM_INFO& memory);
