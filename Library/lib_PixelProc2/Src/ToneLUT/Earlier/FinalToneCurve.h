#pragma once

#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"

namespace FPixelProc2 {

// An older film curve, in units of 1/4096 of white and up to four times it: a power around a mid grey, which the
// sliders leave alone but for the exposure. `input` is what the curve sees for 0 to 8160; beyond, its end is repeated,
// and the upper half, for negative values, is 0. Only the differences between the gains count. The table must have
// 65,536 entries.
enum class FinalToneLook { Plain, Lively, BrightLights };
void GenerateFinalToneCurve(const ToneSliders& sliders, const FColorFloat& gains,
                            const FLUTTemplate<const int16_t, FColorInt16>& input,
                            const FCLUTTemplate<int16_t, FColorInt16>& table, FinalToneLook look);

}  // namespace FPixelProc2
