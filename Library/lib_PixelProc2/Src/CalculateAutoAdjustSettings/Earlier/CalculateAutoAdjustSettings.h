#pragma once

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

// Proposes slider values in steps of 0.1, and colour gains of which the largest is 1, from a developed picture alone.
// It serves callers that have no camera's readings; the pipeline proposes with AutoAdjustValues.h.
//
// `forward` leads from pixel values to 16 times the level on the display, 0 to 255, `inverse` back; the values from
// 0xF000 on are the negative ones. Pictures of fewer than 40 rows or 32 columns stay as they are.
AutoAdjustValues CalculateAutoAdjustSettings(const FPixmapTemplate<FPixelClass48SRGB>& image,
                                             const FLUTTemplate<short, FColorInt16>& forward,
                                             const FLUTTemplate<short, FColorInt16>& inverse, double givenExposure,
                                             FColorFloat& gains);

}  // namespace FPixelProc2
