#pragma once

#include <array>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/ClippedChannels.h"

// An earlier restoration of clipped highlights, kept as it was. No stage needs it: the folder Zt7RestoreHighlights is
// what the engines do. Not fit for pictures: it estimates from flags, not from colours, so whatever clips in all
// channels turns nearly black.

namespace FPixelProc2 {

// Around clipped pixels, 21 of them away from the edge, estimates clipped channels and takes the more colour out the
// less the estimates agree with the pixel; in place. `saturated`, of the picture's size, gets 1 where a channel clips.
void Zt7RestoreHighlights(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass8Mono>& saturated,
                          const FColorFloat32& gains, const SpecialPixInfo& grid);

// Its steps. Estimates are what the map of clipped channels holds at the highlight pixels around a place.
using HighlightEstimates = std::array<WeightedColor, 8>;
HighlightEstimates CalcHPParam(const FPixmapTemplate<FPixelClass24RGB>& clipped, const SpecialPixInfo& grid, int x,
                               int y, float& leastWeight);
// `clipped` has the bits of Clipped. The pixel stays when no estimate has more than the least weight; that doesn't
// count when all channels clip. Estimates of 0 become 0.1 where something is divided by them.
void CorrectSaturatedPixel(FColorFloat32& pixel, int clipped, HighlightEstimates& estimates, float leastWeight);
// How far the pixel's colour lies from the nearest estimate: 0 to 1. Negative estimates become 0.
float CalcHconfidence(const FColorFloat32& pixel, HighlightEstimates& estimates);

}  // namespace FPixelProc2
