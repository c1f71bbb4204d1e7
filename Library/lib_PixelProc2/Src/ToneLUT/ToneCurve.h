#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/ToneParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

using ToneLUT = FCLUTTemplate<uint16_t, FColorUInt16>;

// In steps of a stop or alike, 0 for as it is. All but the exposure count from -2 to 2.
struct ToneSliders {
    double m_dExposure = 0;
    double m_dShadow = 0;
    double m_dContrast = 0;
    double m_dHighlight = 0;
};

// Fill the tone table: from a linear picture, white at `saturation`, to linear light of so many bits through the
// camera's film curve. All channels get the same. The table has more entries than the saturation.
void GenerateZt6ToneCurve(double saturation, ToneParams params, const ToneSliders& sliders, unsigned int bits,
                          const ToneLUT& table, bool monochrome);
// For composed pictures, whose lights reach up to `range`. Of the parameters only the break and the scale count.
void GenerateZt6ToneCurveDRX(double saturation, double range, ToneParams params, const ToneSliders& sliders,
                             unsigned int bits, const ToneLUT& table, bool monochrome);

}  // namespace FPixelProc2
