#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

// The display curve of a colour space: a power law with a steep line near black and a soft shoulder near white.
struct FGammaSpec {
    explicit FGammaSpec(FColorSpace space);  // throws FExceptionPixelProc2 for 12 and above
    // The plain curve is a line up to `linearLimit`. Where the display curve leaves its own line follows from both.
    void SetGammaSpec(double exponent, double linearLimit);

    double GammaCompress(double x) const;   // the plain curve, without the line near black and the shoulder
    double GammaExpand(double y) const;     // and back
    double GammaCompress2(double x) const;  // the display curve

    double m_fExponent;
    double m_fLinearLimit;
    double m_fOffset;
    double m_fLinearSlope;
    double m_fToeLimit;
    double m_fToeOffset;
    double m_fToeSlope;
};

namespace FPixelProc2 {

using GammaLUT = FLUTTemplate<uint16_t, FColorUInt16>;

// Fill a table with values of so many bits.
//
// The display curve, for 65,536 signed entries in which 4096 is white. Throws FExceptionPixelProc2 for 12 and above.
void CreateGammaLUT(const GammaLUT& table, FColorSpace space, unsigned int bits);
// The standard's curve to the encoding, and back. White is the table's size; unknown spaces count as sRGB.
void CreateGammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);
void CreateUngammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits);

}  // namespace FPixelProc2
