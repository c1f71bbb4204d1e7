#pragma once

#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"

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

// Fills a table with the display curve, in values of so many bits: 65,536 signed entries in which 4096 is white. Throws
// FExceptionPixelProc2 for 12 and above.
void CreateGammaLUT(const GammaLUT& table, FColorSpace space, unsigned int bits);

}  // namespace FPixelProc2
