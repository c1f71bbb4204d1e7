#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// Derives kernel, strength and limits of the filter from its type, the level, the ISO and the picture's size and style.
// The result tells whether it is meant for half size; callers that cannot work so get settings for full size.
bool SetupLCEParameters(LCEData& settings, bool canHalve = true);

// What details are multiplied by. `unset` stands for the amount of a picture without sharpness.
float DetailStrength(const LCEData& settings, float unset);

namespace FPixelProc2 {

// Raises the local contrast of a picture by what each pixel's luma differs from the mean around it; colours stay. In
// place; within a kernel's radius of its edge the picture stays as it is.
//
// Settings without a kernel are for pictures whose first channel is the lightness. They get their own, and only that
// channel changes.
//
// 3 bytes for each pixel must be free, and some more where the work is done at half size. With less, the picture stays
// as it is, and so it does when the request is cancelled before the last step begins.
void Zt7LCE(const FPixmapTemplate<FPixelClass48RGB>& image, const LCEData& settings, MEM_INFO& memory);

}  // namespace FPixelProc2
