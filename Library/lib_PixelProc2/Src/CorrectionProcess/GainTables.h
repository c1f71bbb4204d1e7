#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Multiply a picture by gains that a table gives for some points of it; between them they are interpolated. All work in
// place. A blue plane has twice the columns and rows of the chroma picture; each block of 2 x 2 has one gain.
using GainTable = F2DTable<const float>;

// The colour shading of red and blue.
void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& blue);
void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const GainTable& blue);
// The picture is only a part, `window`, of the area `reference` that the tables cover.
void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& blue,
                           const FRect& window, const FRect& reference);
void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const GainTable& blue, const FRect& window,
                           const FRect& reference);

void ApplySpatialGains(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& green,
                       const GainTable& blue);

// Any gains, but only for blue on the grid of special pixels, without its first row and column.
void ApplySpatialGainForBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                            const GainTable& blue);
void ApplySpatialGainForBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const SpecialPixInfo& grid,
                            const GainTable& blue);

}  // namespace FPixelProc2
