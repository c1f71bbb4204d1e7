#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

using GammaLUT = FLUTTemplate<uint16_t, FColorUInt16>;

// Fill a table with the standard's curve to the encoding, and back, in values of so many bits. White is the table's
// size; unknown spaces count as sRGB.
void CreateGammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);
void CreateUngammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);

}  // namespace FPixelProc2
