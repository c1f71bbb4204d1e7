#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "Library/lib_Util/Src/FDebug.h"
#include "interface/EngineInterface.h"

template <class Pixel>
void DetectWindowArea(const FPixmapTemplate<Pixel>& whole, const FRect& window, FPixmapTemplate<Pixel>& target) {
    for (int y = 0; y < window.GetRows(); ++y) {
        std::copy_n(whole.PixelAt(window.GetLeft(), window.GetTop() + y), window.GetCols(), target.GetRowPtr(y));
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
    auto copyRow = [&](int from, int to) { std::copy_n(map.GetRowPtr(from), columns, map.GetRowPtr(to)); };
    for (int y = 0; y < active.GetTop(); ++y) copyRow(active.GetTop(), y);
    for (int y = active.GetBottom(); y < map.GetRows(); ++y) copyRow(active.GetY1(), y);
    for (int y = 0; y < map.GetRows(); ++y) {
        Pixel* row = map.GetRowPtr(y);
        // The very first column of the picture is not to be trusted.
        std::fill_n(row, active.GetLeft(), row[std::min(active.GetLeft() + 1, active.GetX1())]);
        std::fill(row + active.GetRight(), row + columns, row[active.GetX1()]);
    }
    FDebugPrintf("Expanded the active image in dark shield area\n");
}
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClass16SMono>&, const FRect&);
template void ExpandBorders(FPixmapTemplate<FPixelClass8Mono>&, const FRect&);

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
