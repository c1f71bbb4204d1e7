/*
 * Averages the colour of a rectangle of pixels, or of a small window around a point told in
 * fractions of an area. The local variant builds its window in the area's coordinates, shifts it
 * into those of the picture and hands it to the plain mean, cut to what the picture holds.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"

#include <algorithm>

#include "Library/lib_Util/Src/FDebug.h"

template <class Pixel>
FColorFloat CalculateImageMean(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome) {
    // 32 bits would overflow after some 65,000 bright pixels of 16 bits.
    int64_t r = 0, g = 0, b = 0;
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        const Pixel* row = image.GetRowPtr(y);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) r += row[x].r, g += row[x].g, b += row[x].b;
    }
    // No pixels means 0 divided by 0, which gives the promised not-a-number.
    const double pixels = area.IsEmpty() ? 0 : static_cast<double>(area.GetCols()) * area.GetRows();
    return FColorFloat(static_cast<double>(r), static_cast<double>(g), static_cast<double>(monochrome ? r : b)) /
           pixels;
}

template <class Pixel>
FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<Pixel>& image, const FRect& area, float yFraction,
                                    float xFraction, int halfSize, bool monochrome, const FPoint& origin) {
    // For 100 columns, a fraction of 1 gives x = 100. With a half size of 4 the window runs from
    // 96 to 100; with 0 it would be empty, had its start not been held at 99.
    const int y = static_cast<int>(yFraction * static_cast<float>(area.GetRows())),
              x = static_cast<int>(xFraction * static_cast<float>(area.GetCols()));
    // The far edge belongs to the last pixel.
    FRect window(std::max(std::min(x - halfSize, area.GetCols() - 1), 0),
                 std::max(std::min(y - halfSize, area.GetRows() - 1), 0), std::min(x + halfSize + 1, area.GetCols()),
                 std::min(y + halfSize + 1, area.GetRows()));
    FDebugPrintf("Local mean of: [y1 y2 x1 x2]: [%d %d %d %d]\n", window.GetY0(), window.GetY1(), window.GetX0(),
                 window.GetX1());
    // The sizes above count from the area's corner, the picture's pixels from `origin`.
    window.OffsetRect(-origin.GetX(), -origin.GetY());
    return CalculateImageMean(image, window, Whole({image.GetCols(), image.GetRows()}), monochrome);
}

// The templates are defined here and not in the header, so another pixel type needs its own line.
template FColorFloat CalculateImageMean(const FPixmapTemplate<FPixelClass48RGB>&, const FRect&, bool);
template FColorFloat CalculateImageMean(const FPixmapTemplate<FPixelClass48SRGB>&, const FRect&, bool);
template FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<FPixelClass48RGB>&, const FRect&, float, float, int,
                                             bool, const FPoint&);
template FColorFloat CalculateImageMeanLocal(const FPixmapTemplate<FPixelClass48SRGB>&, const FRect&, float, float, int,
                                             bool, const FPoint&);
