#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

// The transfer curves of the output's colour spaces.

// The display curve: a power law with a steep line near black and a soft shoulder near white.
class FGammaSpec {
public:
    explicit FGammaSpec(FColorSpace space);  // throws FExceptionPixelProc2 for 12 and above
    // The slope near black is found from the exponent, so that curve and line meet. Up to `linearLimit` the plain curve
    // is a line, too.
    void SetGammaSpec(double exponent, double linearLimit);

    double GammaCompress(double x) const;   // the plain curve, without toe and shoulder
    double GammaCompress2(double x) const;  // the display curve
    double GammaExpand(double y) const;     // undoes GammaCompress

    double m_fExponent;
    double m_fLinearLimit;
    double m_fOffset;
    double m_fLinearSlope;
    double m_fToeLimit;
    double m_fToeOffset;
    double m_fToeSlope;
};

// sRGB to linear light, both 0 to 1.
double RemoveSRGBGamma3(double y);

namespace FPixelProc2 {

using GammaLUT = FLUTTemplate<uint16_t, FColorUInt16>;

// Fill a table with values of so many bits.
//
// The display curve, for 65,536 signed entries in which 4096 is white. Throws FExceptionPixelProc2 for an unknown
// space.
void CreateGammaLUT(const GammaLUT& table, FColorSpace space, unsigned int bits);
// The standard's curves, to the encoding and back; the table's size stands for white. Unknown spaces count as sRGB.
void CreateGammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);
void CreateUngammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);

}  // namespace FPixelProc2
