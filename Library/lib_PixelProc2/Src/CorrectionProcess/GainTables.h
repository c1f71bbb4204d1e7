#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Gains for points spread evenly over a picture, from its first row to its last one.
using GainTable = F2DTable<const float>;

// All of these multiply in place; between the points gains are interpolated. A blue plane has twice the columns and
// rows of the chroma picture; each block of 2 x 2 has one gain.

// Against the colour shading of red and blue.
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
