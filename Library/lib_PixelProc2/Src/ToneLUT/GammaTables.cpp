/*
 * Both tables are filled by one routine that samples a transfer curve at index / size and scales
 * the result to the largest value of the given bits.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"

#include "Library/lib_PixelProc2/Src/ToneLUT/TransferCurve.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

// Fills the table with curve(0 to below 1).
template <class Curve>
static void Fill(const GammaLUT& table, unsigned int bits, const Curve& curve) {
    // The size is a double so that i / size isn't an integer division. In a table of 65,536
    // entries, index 32768 stands for 0.5; input 1 would be one past the end.
    const double white = (1 << bits) - 1, size = table.GetSize();
    ForRowBands(table.GetSize(), NumSysCores(), [&](int first, int last) {
        for (int i = first; i <= last; ++i)
            table.GetData()[i] = static_cast<uint16_t>(CutHalfUp(curve(i / size) * white));
    });
}

void FPixelProc2::CreateGammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits) {
    Fill(table, bits, [curve = TransferCurve(space)](double x) { return curve.Encode(x); });
}

void FPixelProc2::CreateUngammaLUT_Zt6(const GammaLUT& table, FColorSpace space, unsigned int bits) {
    Fill(table, bits, [curve = TransferCurve(space)](double y) { return curve.Decode(y); });
}
