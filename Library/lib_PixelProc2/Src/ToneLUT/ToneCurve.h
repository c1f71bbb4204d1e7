#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/ToneParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

using ToneLUT = FCLUTTemplate<uint16_t, FColorUInt16>;

// As the user sets them, -2 to 2; 0 changes nothing.
struct ToneSliders {
    double m_dExposure = 0;
    double m_dShadow = 0;
    double m_dContrast = 0;
    double m_dHighlight = 0;
};

// Fill the tone table: from a linear picture with white at `saturation` through the camera's film curve to linear light
// of so many bits. All channels get the same. The table must have more entries than `saturation`.
void GenerateZt6ToneCurve(double saturation, const ToneParams& params, const ToneSliders& sliders, unsigned int bits,
                          const ToneLUT& table, bool monochrome);
// The same for composed pictures, whose lights reach up to `range`. They have a curve of their own; of the parameters
// only the scale counts.
void GenerateZt6ToneCurveDRX(double saturation, double range, const ToneParams& params, const ToneSliders& sliders,
                             unsigned int bits, const ToneLUT& table, bool monochrome);

// An older film curve, in units of 1/4096 of white and up to four times it: a power around a mid grey, which the
// sliders leave alone but for the exposure. No stage needs it. `input` is what the curve sees for 0 to 8160; beyond,
// its end is repeated, and the upper half, for negative values, is 0. Only the differences between the gains count. The
// table must have 65,536 entries.
enum class FinalToneLook { Plain, Lively, BrightLights };
void GenerateFinalToneCurve(const ToneSliders& sliders, const FColorFloat& gains,
                            const FLUTTemplate<const int16_t, FColorInt16>& input,
                            const FCLUTTemplate<int16_t, FColorInt16>& table, FinalToneLook look);

}  // namespace FPixelProc2
