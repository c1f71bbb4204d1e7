#pragma once

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Calls `visit(x, y)` for the 4 x 4 pixels around one, row by row, as far as they lie in the picture: one to the left
// and above, two to the right and below. For the highlight routines of earlier cameras.
template <class Visit>
void ForWindow(const FPixmap& picture, int x, int y, const Visit& visit) {
    for (int j = std::max(y - 1, 0); j <= std::min(y + 2, picture.GetRows() - 1); ++j)
        for (int i = std::max(x - 1, 0); i <= std::min(x + 2, picture.GetCols() - 1); ++i) visit(i, j);
}

// Calls `visit(x, y)` for the highlight pixels that they know.
template <class Visit>
void ForHighlightPixels(const FPixmap& picture, const Visit& visit) {
    for (int y = 6; y < picture.GetRows(); y += 4)
        for (int x = 16; x < picture.GetCols() - 1; x += 16) visit(x, y);
}
