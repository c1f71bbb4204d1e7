#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

// Matrices to and from a wide working space, colour space 11. They serve tools that calibrate cameras: pictures take
// their colours from the calibration data.

namespace FPixelProc2 {

// From the camera's XYZ colours, with `white` brought to a neutral of its own luminance unless a channel is negative.
// Every channel gets the share `mix` of each of the others; the result is multiplied by `scale`.
FColorMatrix CalculateCAM2RIMMMatrix(const FColorMatrix& camera, const FColorFloat& white, double scale, double mix);

// To an output space. Neutrals stay; a saturation of 0 changes no colour.
FColorMatrix CalculateROMM2FinalMatrix(FColorSpace space, double saturation);

}  // namespace FPixelProc2
