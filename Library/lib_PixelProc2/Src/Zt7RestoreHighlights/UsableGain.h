#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

// White-balance gains that one may divide by: 1 for every channel when one of them is 0 or not finite.
inline FColorFloat32 UsableGain(const FColorFloat32& given) {
    FColorFloat gain(given);
    const FColorFloat one(1);
    ValidateWBGain(&gain, &one);
    return FColorFloat32(gain);
}
