#pragma once

#include <algorithm>
#include <iterator>
#include <mutex>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"

// For filters that write over the picture they read: runs `filter(planes, y, row)` for rows side by side, without a
// second picture. The planes show the picture as it was, `reach` rows and columns around row y, which `row` points to.
template <class Pixel, class Filter>
void FilterInPlace(const FPixmapTemplate<Pixel>& picture, int firstRow, int lastRow, int reach, const Filter& filter) {
    constexpr int kRowsAtOnce = 32;  // their planes stay in the cache
    if (firstRow > lastRow) return;
    struct Row {
        int y;
        std::vector<Pixel> pixels;
        void Write(const FPixmapTemplate<Pixel>& to) const { std::copy(pixels.begin(), pixels.end(), to.GetRowPtr(y)); }
    };
    std::mutex lock;
    std::vector<Row> edges;  // of bands: two of them read there
    ForRowBands(static_cast<uint32_t>(lastRow - firstRow + 1), NumSysCores(), [&](int first, int end) {
        first += firstRow, end += firstRow;
        std::vector<Row> waiting;  // until nobody reads them as they were
        auto writeInside = [&] {
            std::erase_if(waiting, [&](const Row& row) {
                const bool inside = row.y >= first + reach && row.y <= end - reach;
                if (inside) row.Write(picture);
                return inside;
            });
        };
        for (int top = first; top <= end; top += kRowsAtOnce) {
            const int bottom = std::min(top + kRowsAtOnce - 1, end);
            const PaddedPlanes planes(picture, top, bottom, reach, reach);
            writeInside();
            for (int y = top; y <= bottom; ++y) {
                Pixel* row = picture.GetRowPtr(y);
                if (y < first + reach || y > bottom - reach) {
                    waiting.push_back({y, {row, row + picture.GetCols()}});
                    row = waiting.back().pixels.data();
                }
                filter(planes, y, row);
            }
        }
        writeInside();
        std::lock_guard guard(lock);
        std::move(waiting.begin(), waiting.end(), std::back_inserter(edges));
    });
    ForRowBands(static_cast<uint32_t>(edges.size()), NumSysCores(), [&](int first, int last) {
        for (int i = first; i <= last; ++i) edges[static_cast<size_t>(i)].Write(picture);
    });
}
