#pragma once

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"

// New pixels and where they belong.
template <class Pixel>
using Changes = std::vector<std::pair<Pixel*, Pixel>>;

template <class Pixel>
void Write(Changes<Pixel>& changes) {
    for (auto& [pixel, value] : changes) *pixel = value;
    changes.clear();
}

// For filters that change few pixels of a picture: runs `filter(planes, y, changes)` for rows side by side, without a
// second picture. Whatever was changed already, the planes show the picture as it was, `reach` rows and columns around
// a row. Changes lie in that row or in the one below.
template <class Pixel, class Filter>
void FilterInPlace(const FPixmapTemplate<Pixel>& picture, int firstRow, int lastRow, int reach, const Filter& filter) {
    constexpr int kRowsAtOnce = 32;  // their planes stay in the cache
    if (firstRow > lastRow) return;
    std::mutex lock;
    Changes<Pixel> last;  // near the edges of bands, where two of them read
    ForRowBands(static_cast<uint32_t>(lastRow - firstRow + 1), NumSysCores(), [&](int first, int end) {
        first += firstRow, end += firstRow;
        Changes<Pixel> inside, edge;
        for (int top = first; top <= end; top += kRowsAtOnce) {
            int bottom = std::min(top + kRowsAtOnce - 1, end);
            PaddedPlanes planes(picture, top, bottom, reach, reach);
            Write(inside);
            for (int y = top; y <= bottom; ++y)
                filter(planes, y, y < first + reach || y >= end - reach ? edge : inside);
        }
        Write(inside);
        std::lock_guard guard(lock);
        last.insert(last.end(), edge.begin(), edge.end());
    });
    Write(last);
}
