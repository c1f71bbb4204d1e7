#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/StageParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Stage 3: local contrast, sharpening and film grain, then the cut to the output's size, place and orientation.
//
// `image` is worked on in place: a caller that needs it later hands over a copy. `sharpL` holds its luma detail, four
// steps to a level. The retinex map is only cut. Black-and-white pictures come with three equal channels; the third of
// `output` then carries the grain.
//
// A cancelled call returns early, with the pictures half done. Local contrast is left out, and the log says so, where
// the work memory is too small for it: 6 bytes for each pixel of the image, its sides rounded up to 64, are enough.
// A loupe's retinex map needs 2 bytes for each pixel of its window, else FExceptionPixelProc2 is thrown.
void Zt7Stage3Main(FPixmapTemplate<FPixelClass48RGB>& output, FPixmapTemplate<FPixelClass48RGB>& image,
                   const FPixmapTemplate<FPixelClass16SMono>& retinex,
                   FPixmapTemplate<FPixelClass16SMono>& outputRetinex,
                   const FPixmapTemplate<FPixelClass16SMono>& sharpL, Zt7Stage3ProcParams params);
