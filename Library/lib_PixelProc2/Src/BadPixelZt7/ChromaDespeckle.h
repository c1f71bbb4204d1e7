#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Pulls pixels of the chroma picture back that stand out from the 24 around them by more than `threshold` times the
// noise. Pixels marked in `marks` (may be null) stay and don't count as neighbours. `colors` takes the picture to the
// colours in which a new value is made to match its surroundings. After a long exposure pairs of specks and specks of a
// single channel go too.
void DespeckleZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, const ColorNoiseModel& noise, float threshold,
                  const FPixmapTemplate<FPixelClass8Mono>* marks, const FColorMatrix& colors, bool longExposure);

}  // namespace FPixelProc2
