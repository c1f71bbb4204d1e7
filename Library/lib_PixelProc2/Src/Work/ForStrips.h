#pragma once

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"

// Runs `work(planes, firstRow, lastRow)` on all cores, for a few rows of a picture at a time: planes that stay in the
// cache make window filters up to three times as fast as those of the whole picture.
template <class Work>
void ForStrips(const FPixmapTemplate<FPixelClassFlt32RGB>& source, int pad, const Work& work) {
    constexpr int kRows = 32;
    ForRowBands(static_cast<uint32_t>(source.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int top = first; top <= last; top += kRows) {
            const int bottom = std::min(top + kRows - 1, last);
            work(PaddedPlanes(source, top, bottom, pad, pad), top, bottom);
        }
    });
}
