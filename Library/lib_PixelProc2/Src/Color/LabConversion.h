#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

// CIE XYZ to linear RGB and back.
extern const FColorMatrix XYZ2RGB;
extern const FColorMatrix RGB2XYZ;

// Band functions between 16-bit RGB and CIE L*a*b* in 16-bit codes: from the second map to the first, which may be the
// same. Both are 48RGB pictures of one size; L*, a* and b* take the places of red, green and blue.
namespace FPixelProc2 {

constexpr float kLinearWhite = 16383;

// Linear RGB, up to kLinearWhite. The codes are L* x 81.915, a* x 27.305 + 32767 and b* x 54.61 + 32767.
void rgb2lab_Image(void* record);
void lab2rgb_Image(void* record);

// Pictures composed of several frames: gamma-encoded up to the s in `m_fSaturationLevel` of the LCEData that the
// parameters point at. The codes are L* x s / 200, a* x s / 600 + 32767 and b* x s / 300 + 32767.
void rgb2lab_Image_MXD(void* record);
void lab2rgb_Image_MXD(void* record);

}  // namespace FPixelProc2
