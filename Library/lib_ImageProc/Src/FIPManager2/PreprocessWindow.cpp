/*
 * Works out the geometry of reduced frames, cuts windows out of the preprocessed maps and paints
 * over their dark border. The zoom and loupe functions differ in pixel type and log text but share
 * CopyWindow; loupe rectangles first pass through Moved, because they count from the active area
 * while zoom rectangles count from the corner of the whole map. Nothing is checked against the
 * bounds of the source map, so callers must pass rectangles that fit. Two small helpers for a
 * common multiple and the calibration version stand apart from this.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "Library/lib_Util/Src/FDebug.h"
#include "interface/EngineInterface.h"

void CalcReducedRects(FRect const& whole, FRect const& active, FSize output, FRect& reducedWhole,
                      FRect& reducedActive) {
    // The longer side becomes the width, so a portrait output of 1500 x 2000 gives the same frame
    // as 2000 x 1500. The two scales are independent, and `active` must not be empty, as its sides
    // are divisors.
    int columns = std::max(output.GetCols(), output.GetRows());
    int rows = std::min(output.GetCols(), output.GetRows());
    double scaleX = static_cast<double>(columns) / active.GetCols();
    double scaleY = static_cast<double>(rows) / active.GetRows();
    int newCols = static_cast<int>(scaleX * whole.GetCols());
    int newRows = static_cast<int>(scaleY * whole.GetRows());
    FDebugPrintf("CalcReducedRects: iNewCols,iNewRows before rounding: %d %d\n", newCols, newRows);
    // Rounds up to even: 2101 becomes 2102, and 2102 stays.
    int evenCols = (newCols + 1) & ~1;
    int evenRows = (newRows + 1) & ~1;
    FDebugPrintf("CalcReducedRects: iNewCols,iNewRows after rounding: %d %d\n", evenCols, evenRows);
    // Assigned before `active` is read below, so the two must not be the same object.
    reducedWhole = FRect(0, 0, evenCols, evenRows);

    // With an active area of 4000 x 3000 at left 100, a whole width of 4202 and 2000 columns
    // wanted, the scale is 0.5: newCols is 2101, evenCols 2102, and left is 50 + 1 = 51. An added
    // row doesn't shift top, so it lies at the bottom.
    int left =
        static_cast<int>(scaleX * active.GetLeft() + 0.5) + (evenCols - newCols);  // the added column is the first
    int top = static_cast<int>(scaleY * active.GetTop() + 0.5);
    reducedActive = FRect(left, top, left + columns, top + rows);
}

// Copies without scaling, row by row, as the two maps have rows of different lengths. If the
// window is larger than the rectangle, its remaining pixels keep what they had.
template <class Pixel>
static void CopyWindow(FPixmapTemplate<Pixel> const& whole, FPixmapTemplate<Pixel>& window, FRect const& source) {
    // Halving a rectangle can leave it a pixel larger than the window.
    int columns = std::min(source.GetCols(), window.GetCols());
    int rows = std::min(source.GetRows(), window.GetRows());
    for (int y = 0; y < rows; ++y) {
        std::copy_n(whole.PixelAt(source.GetLeft(), source.GetTop() + y), columns, window.GetRowPtr(y));
    }
}

// Takes the rectangle by value, so the caller's stays as it was. A loupe at left 100 in an active
// area that begins at 50 is read from column 150.
static FRect Moved(FRect rectangle, FRect const& origin) {
    rectangle.OffsetRect(origin.GetLeft(), origin.GetTop());
    return rectangle;
}

void DetectZoomAreaLuma(FPixmapTemplate<FPixelClassFlt32Mono> const& whole,
                        FPixmapTemplate<FPixelClassFlt32Mono>& window, FRect const& zoom) {
    CopyWindow(whole, window, zoom);
    FDebugPrintf("Detect zoom area from whole luma preprocess output\n");
}

void DetectZoomAreaChroma(FPixmapTemplate<FPixelClassFlt32RGB> const& whole,
                          FPixmapTemplate<FPixelClassFlt32RGB>& window, FRect const& zoom) {
    CopyWindow(whole, window, zoom);
    FDebugPrintf("Detect zoom area from whole chroma preprocess output\n");
}

void DetectZoomAreaRtnx(FPixmapTemplate<FPixelClass16SMono> const& whole, FPixmapTemplate<FPixelClass16SMono>& window,
                        FRect const& zoom) {
    CopyWindow(whole, window, zoom);
}

void DetectZoomAreaSatMap(FPixmapTemplate<FPixelClass8Mono> const& whole, FPixmapTemplate<FPixelClass8Mono>& window,
                          FRect const& zoom) {
    CopyWindow(whole, window, zoom);
    FDebugPrintf("Detect zoom area from whole SatMap output\n");
}

void DetectLoupeAreaLuma(FPixmapTemplate<FPixelClassFlt32Mono> const& whole,
                         FPixmapTemplate<FPixelClassFlt32Mono>& window, FRect const& loupe, FRect const& active) {
    CopyWindow(whole, window, Moved(loupe, active));
    FDebugPrintf("Detect Loupe area from whole luma preprocess output\n");
}

void DetectLoupeAreaChroma(FPixmapTemplate<FPixelClassFlt32RGB> const& whole,
                           FPixmapTemplate<FPixelClassFlt32RGB>& window, FRect const& loupe, FRect const& active) {
    CopyWindow(whole, window, Moved(loupe, active));
    FDebugPrintf("Detect Loupe area from whole chroma preprocess output\n");
}

void DetectLoupeAreaRtnx(FPixmapTemplate<FPixelClass16SMono> const& whole, FPixmapTemplate<FPixelClass16SMono>& window,
                         FRect const& loupe, FRect const& active) {
    CopyWindow(whole, window, Moved(loupe, active));
    FDebugPrintf("Detect Loupe area from whole Retinex preprocess output\n");
}

void DetectLoupeAreaSatMap(FPixmapTemplate<FPixelClass8Mono> const& whole, FPixmapTemplate<FPixelClass8Mono>& window,
                           FRect const& loupe, FRect const& active) {
    CopyWindow(whole, window, Moved(loupe, active));
    FDebugPrintf("Detect Loupe area from whole SatMap preprocess output\n");
}

// Needs at least two active columns when there is a left border. A rectangle from CalcReducedRects
// has its right at left + columns, one past the last column, and so doesn't fit here unchanged.
template <class Pixel>
void ExpandBorders(FPixmapTemplate<Pixel>& map, FRect const& active) {
    int columns = map.GetCols();
    auto copyRow = [&](int from, int to) { std::copy_n(map.GetRowPtr(from), columns, map.GetRowPtr(to)); };
    // Whole rows are copied, dark columns included; the loop over all rows below then mends these
    // too, which also fills the corners.
    for (int y = 0; y < active.GetTop(); ++y) copyRow(active.GetTop(), y);
    for (int y = active.GetBottom() + 1; y < map.GetRows(); ++y) copyRow(active.GetBottom(), y);
    for (int y = 0; y < map.GetRows(); ++y) {
        // With left at 8, columns 0 to 7 take the value of column 9, and column 8 keeps its own.
        // With right at 95 of 100 columns, 96 to 99 take that of column 95.
        Pixel* row = map.GetRowPtr(y);
        // The very first column of the picture is not to be trusted.
        if (active.GetLeft() > 0) std::fill_n(row, active.GetLeft(), row[active.GetLeft() + 1]);
        if (active.GetRight() + 1 < columns)
            std::fill(row + active.GetRight() + 1, row + columns, row[active.GetRight()]);
    }
    FDebugPrintf("Expanded the active image in dark shield area\n");
}
// The template's body is only in this source file, so another pixel type needs its own line here
// or it won't link.
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32RGB>&, FRect const&);
template void ExpandBorders(FPixmapTemplate<FPixelClassFlt32Mono>&, FRect const&);
template void ExpandBorders(FPixmapTemplate<FPixelClass16SMono>&, FRect const&);
template void ExpandBorders(FPixmapTemplate<FPixelClass8Mono>&, FRect const&);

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
