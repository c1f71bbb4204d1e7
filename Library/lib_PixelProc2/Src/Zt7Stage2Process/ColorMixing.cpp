/*
 * Turns a colour picture into a monochrome one in place: the weights are brought to a sum of 1,
 * then threads share out the rows and replace a pixel's channels by their weighted sum.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

FColorFloat MixingShares(const FColorFloat& weights) {
    const double sum = weights.r + weights.g + weights.b;
    // Compared as a float, so a sum that misses 1 by less than a float can show counts as 1.
    // Weights 1, 1, 2 become 0.25, 0.25, 0.5.
    const auto rounded = static_cast<float>(sum);
    if (rounded == 0) return FColorFloat(1 / 3.0);
    return rounded == 1 ? weights : weights / sum;
}

void XDoColorMixing(const FPixmapTemplate<FPixelClass48RGB>& image, const FColorFloat& weights) {
    FDebugPrintf("Stage3 Color Mixing (%f %f %f)\n", weights.r, weights.g, weights.b);
    const FColorFloat shares = MixingShares(weights);
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClass48RGB* row = image.GetRowPtr(y);
            for (int x = 0; x < image.GetCols(); ++x) {
                double grey = row[x].r * shares.r + row[x].g * shares.g + row[x].b * shares.b;
                // Negative weights can bring the sum below 0, which would not survive the cast to
                // 16 bits.
                row[x].r = row[x].g = row[x].b = static_cast<uint16_t>(Limit(grey, 0.0, 65535.0));
            }
        }
    });
}
