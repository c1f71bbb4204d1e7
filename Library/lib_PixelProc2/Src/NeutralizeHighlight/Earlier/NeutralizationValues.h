#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// What the highlight neutralisation of earlier cameras knows of a capture. No stage needs it.

namespace FPixelProc2 {

struct NeutralizationValues {
    FColorInt start;  // from here on pixels lose their colour
    FColorInt end;    // here they have the neutral one
    FColorInt share;  // of each channel in it; 4096 is all
};

// The neutral colour, so bright that its first channel reaches the given level. Black without a usable one.
FColorInt BrightestNeutral(const FColorFloat& neutral, const FColorFloat& levels);

// All 0, which neutralises nothing, without a usable colour.
NeutralizationValues CalculateNeutralizationValues(const FColorFloat& neutral, const FColorInt& saturation);
// Begins elsewhere: 1.8 times as high, or 1.6 times with `late` below 1. `early` takes that down, from 1 on by more and
// more, above 2 to a half.
NeutralizationValues CalculateNeutralizationValues(const FColorFloat& neutral, const FColorInt& saturation, float early,
                                                   float late);

}  // namespace FPixelProc2
