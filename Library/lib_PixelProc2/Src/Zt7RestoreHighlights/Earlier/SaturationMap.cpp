/*
 * Marks for each pixel which channels reach the threshold, mostly by a vote of 3 x 3 pixels that
 * reads the image and not the map, so the order of pixels doesn't matter.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/SaturationMap.h"

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"
#include "Library/lib_Util/Src/FDebug.h"

void GenerateSatMap(const FPixmapTemplate<FPixelClassFlt32RGB>& image, SaturationMap& saturation, float threshold) {
    FDebugPrintf("GenerateSatMap(): Zt7 Highlight restoration creating sat maps.\n");
    const int cols = image.GetCols(), rows = image.GetRows();
    auto own = [&](int x, int y) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        return (p.r >= threshold ? Clipped::Red : 0) | (p.g >= threshold ? Clipped::Green : 0) |
               (p.b >= threshold ? Clipped::Blue : 0);
    };
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            int bits = own(x, y);
            const bool edge = x == 0 || y == 0 || x == cols - 1 || y == rows - 1;
            const bool highlightPixel = x % kHighlightPixelCols == 0 && y % kHighlightPixelRows == 0;
            if (!edge && !highlightPixel && bits != Clipped::All) {
                int counts[3] = {};
                for (int i = 0; i < 9; ++i)
                    for (int c = 0; c < 3; ++c) counts[c] += own(x - 1 + i % 3, y - 1 + i / 3) >> c & 1;
                // Five of nine decide. A lone pixel at the threshold counts 1 and loses its bit,
                // while one below it gets the bit if five neighbours reach the threshold.
                bits = (counts[0] >= 5) | (counts[1] >= 5) << 1 | (counts[2] >= 5) << 2;
            }
            *saturation.PixelAt(x, y) = static_cast<uint8_t>(bits);
        }
}
