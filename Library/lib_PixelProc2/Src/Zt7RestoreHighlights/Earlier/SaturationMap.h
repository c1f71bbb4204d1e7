#pragma once

#include <algorithm>
#include <bit>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/ClippedChannels.h"

// Tells for each pixel by the bits of Clipped which channels clip. For the highlight restoration of earlier cameras; no
// stage needs it.
using SaturationMap = FPixmapTemplate<FPixelClass8Mono>;

// From the threshold on a channel clips if most of the 3 x 3 pixels around do. Pixels that clip in all channels,
// highlight pixels and those at the edge count by themselves.
void GenerateSatMap(const FPixmapTemplate<FPixelClassFlt32RGB>& image, SaturationMap& saturation, float threshold);

// Of the eight pixels around, those for whose bits `holds` is true. The outermost ones of the picture don't count.
template <class Holds>
int CountNeighbours(const SaturationMap& saturation, int x, int y, const Holds& holds) {
    int count = 0;
    for (int j = std::max(y - 1, 1); j <= std::min(y + 1, saturation.GetRows() - 2); ++j)
        for (int i = std::max(x - 1, 1); i <= std::min(x + 1, saturation.GetCols() - 2); ++i)
            if (i != x || j != y) count += holds(*saturation.PixelAt(i, j));
    return count;
}

inline bool TwoClip(uint8_t bits) { return std::popcount(bits) >= 2; }

// Whether two channels of a pixel clip, or of all pixels around it.
inline bool LiesInClippedArea(const SaturationMap& saturation, int x, int y) {
    return TwoClip(*saturation.PixelAt(x, y)) || CountNeighbours(saturation, x, y, TwoClip) == 8;
}
