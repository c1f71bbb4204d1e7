#pragma once

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// An area of a picture as a picture of its own.
template <class Pixel>
FPixmapTemplate<Pixel> PartOf(const FPixmapTemplate<Pixel>& image, const FRect& area) {
    return {image.PixelAt(area.GetLeft(), area.GetTop()), area.GetCols(), area.GetRows(), image.GetBytesPerLine()};
}

// Repeats the edge of an area over what surrounds it.
template <class Pixel>
void RepeatEdge(const FPixmapTemplate<Pixel>& image, const FRect& area) {
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        Pixel* row = image.GetRowPtr(y);
        std::fill_n(row, area.GetLeft(), row[area.GetLeft()]);
        std::fill(row + area.GetRight(), row + image.GetCols(), row[area.GetX1()]);
    }
    for (int y = 0; y < image.GetRows(); ++y) {
        const int edge = std::clamp(y, area.GetTop(), area.GetY1());
        if (y != edge) std::copy_n(image.GetRowPtr(edge), image.GetCols(), image.GetRowPtr(y));
    }
}
