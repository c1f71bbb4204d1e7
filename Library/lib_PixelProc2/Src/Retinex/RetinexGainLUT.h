#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

// Fills the table of gains, in which `unity` stands for 1, for the 65,536 values of the retinex map; negative ones lie
// behind the others. A positive strength lifts dark surroundings and lowers bright ones.
void GenerateRetinexGainLUT(const FLUTTemplate<int32_t, FColorInt>& table, double strength, int unity);

}  // namespace FPixelProc2
