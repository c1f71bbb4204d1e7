#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Highlight pixels lie on a grid of the chroma picture. Their gain tables have a column for every 16 columns of that
// grid and a row for every 32 of its rows; 184 x 472 pixels of the grid are corrected, as far as they lie in the
// picture. All work in place.

void ApplySpatialGainHPChroma(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                              const F2DTable<const float>& red, const F2DTable<const float>& green,
                              const F2DTable<const float>& blue);
// The same for a picture of highlight pixels alone, side by side from the grid's start on.
void ApplySpatialGainHPChroma2(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                               const F2DTable<const float>& red, const F2DTable<const float>& green,
                               const F2DTable<const float>& blue);
// The 2 x 2 samples of the blue plane at each highlight pixel, a table each, row by row.
void ApplySpatialGainHPLuma(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const SpecialPixInfo& grid,
                            const F2DTable<const float>& b0, const F2DTable<const float>& b1,
                            const F2DTable<const float>& b2, const F2DTable<const float>& b3);

}  // namespace FPixelProc2
