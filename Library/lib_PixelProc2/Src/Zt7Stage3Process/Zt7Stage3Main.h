#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

// Stage 3: local contrast, sharpening and film grain, then the cut to the output's size, place and orientation.
//
// `image` is worked on in place: a caller that needs it later hands over a copy. `sharpL` holds its luma detail, four
// steps to a level. The retinex map is only cut. Black-and-white pictures come with three equal channels; the third of
// `output` then carries the grain.
//
// A cancelled call returns early, with the pictures half done. The stage works with 6 bytes of memory for each pixel of
// the whole image, its sides rounded up to 128. With less, local contrast is left out, and the log says so; a picture
// that must be scaled or turned, or that is black and white, then fails with FExceptionPixelProc2.
void Zt7Stage3Main(FPixmapTemplate<FPixelClass48RGB>& output, FPixmapTemplate<FPixelClass48RGB>& image,
                   const FPixmapTemplate<FPixelClass16SMono>& retinex,
                   FPixmapTemplate<FPixelClass16SMono>& outputRetinex,
                   const FPixmapTemplate<FPixelClass16SMono>& sharpL, const DevelopJob& job,
                   const Zt7Stage3ProcParams& params);
