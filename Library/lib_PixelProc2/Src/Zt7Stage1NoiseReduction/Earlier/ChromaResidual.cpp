/*
 * Enlarges the half-size copy row by row and writes, for each pixel and channel, how the picture's
 * level relates to it, as a 16-bit number of thousandths.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Earlier/ChromaResidual.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

void CreateChromaResid(const FPixmapTemplate<FPixelClass48SRGB>& residual,
                       const FPixmapTemplate<FPixelClassFlt32RGB>& half,
                       const FPixmapTemplate<FPixelClassFlt32RGB>& picture, float compression) {
    auto level = [compression](float sample) {
        // Written this way round, the test also turns NaN into 0.
        if (!(sample > 0)) return 0.f;
        return compression > 0 ? compression * Power(sample / compression, 5 / 12.f) : sample;
    };
    auto compare = [level](float sample, float smooth) {
        // The 5 added to both keeps the divisor above 0 and calms the ratios of tiny levels:
        // levels 115 and 95 give 120 / 100, apart is -0.2, 0.17 of it counts and 1170 is stored.
        const float apart = 1 - (level(sample) + 5) / (level(smooth) + 5);
        const float counts = std::max(std::abs(apart) - 0.03f, 0.f);
        return static_cast<int16_t>(std::round(Limit((1 - std::copysign(counts, apart)) * 1000, -32768.f, 32767.f)));
    };
    RowResampler smooth(half, kDoubleSize, picture.GetCols());
    for (int y = 0; y < picture.GetRows(); ++y) {
        const FPixelClassFlt32RGB *own = picture.GetRowPtr(y), *other = smooth.Row(y);
        FPixelClass48SRGB* to = residual.GetRowPtr(y);
        for (int x = 0; x < picture.GetCols(); ++x) {
            to[x].r = compare(own[x].r, other[x].r);
            to[x].g = compare(own[x].g, other[x].g);
            to[x].b = compare(own[x].b, other[x].b);
        }
    }
}
