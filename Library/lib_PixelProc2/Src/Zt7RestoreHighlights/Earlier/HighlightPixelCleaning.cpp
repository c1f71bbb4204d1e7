/*
 * Repairs single pixels of a float picture: those on the highlight pixel grid and those in a list
 * of defects. ForHighlightPixels and ForDefects choose places that have all eight neighbours and
 * hand them to a lambda that does the work. HPColorCheck and HPSatHLPRemoval change the picture in
 * place, while the removal of defects and outliers reads one picture and writes another, so that a
 * result doesn't feed the next one.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelCleaning.h"

#include <algorithm>
#include <array>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/OrderStatistics.h"
#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::FBadPixelZt7;
using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

// Calls `visit(x, y)` for highlight pixels with eight neighbours.
template <class Visit>
static void ForHighlightPixels(const Image& image, const Visit& visit) {
    // Starts one step in and ends before the last row and column, so that the 3 x 3 window stays
    // inside. With 33 columns only x = 16 is visited, as 32 is the last one.
    for (int y = kHighlightPixelRows; y < image.GetRows() - 1; y += kHighlightPixelRows)
        for (int x = kHighlightPixelCols; x < image.GetCols() - 1; x += kHighlightPixelCols) visit(x, y);
}

template <class Visit>
static void ForDefects(const FPixmap& image, std::span<const FBadPixelZt7> defects, const Visit& visit) {
    for (const FBadPixelZt7& defect : defects)
        if (defect.NeighbourMask() != 0 && defect.row >= 2 && defect.row < image.GetRows() - 1 && defect.col >= 2 &&
            defect.col < image.GetCols() - 1)
            visit(defect.col, defect.row);
}

// Takes the median of each channel by itself, so the result can be a colour that none of the nine
// pixels has.
static FColorFloat32 MedianAround(const Image& image, int x, int y) {
    float nine[3][9];
    for (int i = 0; i < 9; ++i) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(x - 1 + i % 3, y - 1 + i / 3);
        nine[0][i] = p.r, nine[1][i] = p.g, nine[2][i] = p.b;
    }
    return {heapMedian3(nine[0]), heapMedian3(nine[1]), heapMedian3(nine[2])};
}

static void Copy(const Image& image, Image& target) {
    for (int y = 0; y < image.GetRows(); ++y) std::copy_n(image.GetRowPtr(y), image.GetCols(), target.GetRowPtr(y));
}

void HPColorCheck(Image& image) {
    FHiResTimer timer;
    timer.Start();
    // Working in place is enough: highlight pixels are 4 rows or 16 columns apart, so no window
    // holds another one that was already changed.
    ForHighlightPixels(image, [&](int x, int y) {
        std::array<double, 9> u, v;
        double r = 0, g = 0, b = 0;
        for (size_t i = 0; i < 9; ++i) {
            const size_t place = (i + 5) % 9;  // the pixel itself comes last
            const FPixelClassFlt32RGB& p =
                *image.PixelAt(x - 1 + static_cast<int>(place % 3), y - 1 + static_cast<int>(place / 3));
            r = p.r, g = p.g, b = p.b;
            RGB2YUV(r, g, b);
            // RGB2YUV has overwritten its arguments, so g is now U and b is V. After the last turn
            // r, g and b hold the pixel's own values.
            u[i] = g, v[i] = b;
        }
        std::sort(u.begin(), u.end() - 1);
        std::sort(v.begin(), v.end() - 1);
        // u[1] and u[6] are the second lowest and second highest of the eight neighbours. If these
        // are 1 to 8, an own value of 9 becomes 7. The luma in r stays.
        g = std::clamp(g, u[1], u[6]);
        b = std::clamp(b, v[1], v[6]);
        YUV2RGB(r, g, b);
        if (IsFinite({r, g, b})) *image.PixelAt(x, y) = FColorFloat32(FColorFloat(r, g, b));
    });
    FDebugPrintf("HPColorCheck(): Time elapsed %f\n", timer.Elapsed());
}

void HPSatHLPRemoval(Image& image, const SaturationMap& saturation, bool median) {
    FDebugPrintf("HPSatHLPRemoval(): Zt7 Highlight pixel in Sat region fix.\n");
    FHiResTimer timer;
    timer.Start();
    ForHighlightPixels(image, [&](int x, int y) {
        FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
        if (*saturation.PixelAt(x, y) == 0) return;
        FColorFloat32 sum;
        for (int i = 0; i < 9; ++i) sum += FColorFloat32(*image.PixelAt(x - 1 + i % 3, y - 1 + i / 3));
        // The sum holds the pixel too, so it is taken off before dividing by eight: neighbours of
        // 100 around 900 give (1700 - 900) / 8 = 100.
        pixel = median ? MedianAround(image, x, y) : (sum - pixel) * 0.125;
    });
    FDebugPrintf("HPSatHLPRemoval(): Time elapsed %f\n", timer.Elapsed());
}

void CreateBadPixMap(FPixmapTemplate<FPixelClass8Mono>& map, std::span<const FBadPixelZt7> defects) {
    FDebugPrintf("CreateBadPixMap(): Zt7 bad pixel map generation.\n");
    // Writes only ones, so the caller has to hand over a map of zeros.
    ForDefects(map, defects, [&](int x, int y) { *map.PixelAt(x, y) = 1; });
}

void HPBadPixelRemoval(const Image& image, Image& target, const SaturationMap& saturation,
                       std::span<const FBadPixelZt7> defects) {
    FDebugPrintf("HPBadPixelRemoval(): Zt7 Highlight restoration bad pixel removal.\n");
    Copy(image, target);
    ForDefects(image, defects, [&](int x, int y) {
        if (LiesInClippedArea(saturation, x, y)) *target.PixelAt(x, y) = MedianAround(image, x, y);
    });
}

void HPOutlierRemoval(const Image& image, Image& target, const SaturationMap& saturation) {
    constexpr int kReach = 16, kEdge = kReach + 2;
    FDebugPrintf("HPOutlierRemoval(): Zt7 Highlight restoration outlier removal.\n");
    Copy(image, target);
    for (int y = kEdge; y < image.GetRows() - kEdge; y += kHighlightPixelRows)
        for (int x = kHighlightPixelCols; x < image.GetCols() - kReach; x += kHighlightPixelCols) {
            std::vector<FColorFloat32> found;
            // Goes outward up to 16 pixels and stops at the first one outside the clipped area or
            // in an outermost column. A step of 4 takes up to four samples above or below, one of
            // 16 at most one on each side.
            auto walk = [&](int dx, int dy, int step) {
                for (int i = 1; i <= kReach; ++i) {
                    const int atX = x + i * dx, atY = y + i * dy;
                    const bool edge = atX == 0 || atX == image.GetCols() - 1;
                    if (edge || !LiesInClippedArea(saturation, atX, atY)) return;
                    if (i % step == 0) found.push_back(*image.PixelAt(atX, atY));
                }
            };
            walk(0, -1, kHighlightPixelRows);
            walk(0, 1, kHighlightPixelRows);
            walk(-1, 0, kHighlightPixelCols);
            walk(1, 0, kHighlightPixelCols);
            if (found.empty()) continue;
            InsertionSort3(found.data(), static_cast<int>(found.size()));
            const FColorFloat32& limit = found[found.size() > 1 ? 1 : 0];
            FPixelClassFlt32RGB& pixel = *target.PixelAt(x, y);
            pixel.g = std::min(pixel.g, limit.g);
            pixel.b = std::min(pixel.b, limit.b);
        }
}
