#pragma once

#include <climits>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Pixels turn grey as they get brighter. No stage needs it: it serves earlier cameras.
struct BrightnessRamp {
    FColorFloat brightness;  // weights of the channels in it
    FColorFloat grey;        // and in the grey that a pixel turns to
    double start;            // the brightness from which on it does
    double range;            // from there to where it is all grey
    double strength;         // how much of it shows, 0 to 1
};

// In place. `colors` (may be null) takes pixels to the colours whose brightness and grey count.
void Kesta_HN(FPixmapTemplate<FPixelClass48SRGB>& image, const BrightnessRamp& ramp, const FColorMatrix* colors);
// Writes the weighted sum of the new channels instead, for the rows named; the last one is included.
void Kesta_HN(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
              const BrightnessRamp& ramp, const FColorFloat32& weights, int firstRow = 0, int lastRow = INT_MAX);

}  // namespace FPixelProc2
