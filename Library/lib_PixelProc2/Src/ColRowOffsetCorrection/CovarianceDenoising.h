#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Takes colour noise away by how the channels vary together in 25 x 25 pixels around; levels above 2 x 2^exponent /
// divisor stay. `means`, of the picture's size, is work memory. No stage needs it: the outermost 20 pixels come out
// darker, the corners most.
void CovarianceDenoising(FPixmapTemplate<FPixelClassFlt32RGB>& target,
                         const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& means,
                         float divisor, float exponent);

}  // namespace FPixelProc2
