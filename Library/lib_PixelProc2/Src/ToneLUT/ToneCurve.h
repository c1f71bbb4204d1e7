#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/ToneParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

using ToneLUT = FCLUTTemplate<uint16_t, FColorUInt16>;

// As the user sets them, -2 to 2; 0 changes nothing.
struct ToneSliders {
    double m_dExposure = 0;
    double m_dShadow = 0;
    double m_dContrast = 0;
    double m_dHighlight = 0;
};

// How far they count.
inline double LimitSlider(double value) { return Limit(value, -2.0, 2.0); }
inline double LimitExposure(double value) { return Limit(value, -4.0, 4.0); }  // beyond, curves get as long as pictures

// Fill the tone table: from a linear picture with white at `saturation` through the camera's film curve to linear light
// of so many bits. All channels get the same. The table must have more entries than `saturation`.
void GenerateZt6ToneCurve(double saturation, const ToneParams& params, const ToneSliders& sliders, unsigned int bits,
                          const ToneLUT& table, bool monochrome);
// The same for composed pictures, whose lights reach up to `range`. They have a curve of their own; of the parameters
// only the scale counts.
void GenerateZt6ToneCurveDRX(double saturation, double range, const ToneParams& params, const ToneSliders& sliders,
                             unsigned int bits, const ToneLUT& table, bool monochrome);

}  // namespace FPixelProc2
