/*
 * Cuts windows out of pictures, spreads a picture's edge over the border around it, and answers
 * two small numeric questions. The two picture functions are templates defined here, so the pixel
 * types in use are instantiated explicitly below each. ExpandBorders splits its rows among
 * threads; DetectWindowArea runs in the calling one. No state is kept between calls.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "interface/EngineInterface.h"

template <class Pixel>
void DetectWindowArea(const FPixmapTemplate<Pixel>& whole, const FRect& window, FPixmapTemplate<Pixel>& target) {
    const int lastX = whole.GetCols() - 1, lastY = whole.GetRows() - 1;
    // Columns of the window that the picture can fill. With 100 columns and a window of 20 from
    // column 90 on it is 10, and the other 10 repeat column 99. A window wholly to the right gives
    // 0.
    const int there = std::clamp(whole.GetCols() - window.GetLeft(), 0, window.GetCols());
    for (int y = 0; y < window.GetRows(); ++y) {
        const Pixel* from = whole.GetRowPtr(std::min(window.GetTop() + y, lastY));
        Pixel* rest = std::copy_n(from + std::min(window.GetLeft(), lastX), there, target.GetRowPtr(y));
        std::fill_n(rest, window.GetCols() - there, from[lastX]);
    }
}
template void DetectWindowArea(const FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&,
                               FPixmapTemplate<FPixelClassFlt32RGB>&);
template void DetectWindowArea(const FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&,
                               FPixmapTemplate<FPixelClassFlt32Mono>&);
template void DetectWindowArea(const FPixmapTemplate<FPixelClass16SMono>&, const FRect&,
                               FPixmapTemplate<FPixelClass16SMono>&);
template void DetectWindowArea(const FPixmapTemplate<FPixelClass8Mono>&, const FRect&,
                               FPixmapTemplate<FPixelClass8Mono>&);

template <class Pixel>
void ExpandBorders(FPixmapTemplate<Pixel>& map, const FRect& active) {
    const int columns = map.GetCols();
    // Sides first, within the active rows only. The second pass copies whole rows, finished
    // borders included, and so fills the corners too.
    ForRowBands(static_cast<uint32_t>(active.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = active.GetTop() + first; y <= active.GetTop() + last; ++y) {
            Pixel* row = map.GetRowPtr(y);
            // The very first column of the picture is not to be trusted.
            std::fill_n(row, active.GetLeft(), row[std::min(active.GetLeft() + 1, active.GetX1())]);
            std::fill(row + active.GetRight(), row + columns, row[active.GetX1()]);
        }
    });
    ForRowBands(static_cast<uint32_t>(map.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            // The active row nearest to y. Active rows are only read in this pass, so several
            // threads can copy from the same one.
            const int edge = std::clamp(y, active.GetTop(), active.GetY1());
            if (y != edge) std::copy_n(map.GetRowPtr(edge), columns, map.GetRowPtr(y));
        }
    });
    FDebugPrintf("Expanded the active image in dark shield area\n");
}
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClass16SMono>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClass8Mono>&, const FRect&);

// The multiple is computed as an int and must fit one.
uint32_t CalculateLowestCommon(int a, int b) { return static_cast<uint32_t>(std::lcm(a, b)); }

uint32_t GetCamfileVersion(uint64_t version) {
    constexpr std::pair<uint64_t, uint32_t> kLast[] = {{ProcessVersion(2, 0, 0, 0), 1},
                                                       {ProcessVersion(2, 0, 1, 0), 2},
                                                       {ProcessVersion(2, 0, 2, 0), 3},
                                                       {ProcessVersion(2, 1, 0, 0), 0},
                                                       {ProcessVersion(2, 1, 1, 0), 1}};
    for (auto [last, code] : kLast) {
        if (version <= last) return code;
    }
    return 3;
}
