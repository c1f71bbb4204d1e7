/*
 * Marks where green clips, lets PreBloomingCorr turn these marks into weights, and blends each
 * pixel with a weight towards grey. Grey is worked out in white-balanced colours and divided by
 * the gain again, so the picture stays unbalanced.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightBlooming.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/BloomingCorrection.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

void Zt7HighightBloomingCorrection(FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                   FPixmapTemplate<FPixelClass8Mono>& weights, const FColorFloat32& wbGain,
                                   float isoGain, bool blueOnly, MEM_INFO& memory) {
    const FColorFloat32 gain = UsableGain(wbGain);
    const int cols = image.GetCols(), rows = image.GetRows();
    Scratch scratch(memory);
    auto clipMap = scratch.CarveMap<FPixelClass8Mono>(
        cols, rows, "Zt7HighightBloomingCorrection(): Insufficient memory supplied\n");
    // With a green gain above 1 the gain cancels out, and green times `isoGain` is compared with
    // 13000. Below 1 the limit stays at 13000 and the gain counts.
    const float clip = std::max(13000.0f, 13000 * gain.g);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x)
            *clipMap.PixelAt(x, y) = image.PixelAt(x, y)->g * gain.g * isoGain > clip ? kGreenClips : 0;
    PreBloomingCorr(image, clipMap, {}, weights, nullptr);

    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            const int weight = *weights.PixelAt(x, y);
            if (weight == 0) continue;
            // A weight of 128 gives one half; 255 is set to 1, as 255 / 256 would leave a trace of
            // the colour.
            const float w = weight == 255 ? 1 : static_cast<float>(weight) / 256;
            FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
            const FColorFloat32 balanced = FColorFloat32(p) * gain;
            const float grey = blueOnly ? balanced.b : (balanced.r + balanced.g + balanced.b) / 3;
            p = FColorFloat32((1 - w) * p.r + w * grey / gain.r, (1 - w) * p.g + w * grey / gain.g,
                              (1 - w) * p.b + w * grey / gain.b);
        }
}
