#pragma once

#include <array>
#include <cmath>
#include <cstddef>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The eight samples around one, row by row, in the order of the bits of a neighbour mask.
struct Neighbours : std::array<float, 8> {
    enum { NW, N, NE, W, E, SW, S, SE };
    struct Offset {
        int x, y;
    };
    static constexpr std::array<Offset, 8> kOffsets = {
        {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

    template <class Pixel>
    Neighbours(const FPixmapTemplate<Pixel>& picture, int x, int y, int channel = 0) {
        for (size_t i = 0; i < size(); ++i)
            (*this)[i] = reinterpret_cast<const float*>(picture.PixelAt(x + kOffsets[i].x, y + kOffsets[i].y))[channel];
    }

    // How much the rows above and below vary, and the columns beside.
    float AlongRows() const { return Steps(N, S, {NW, NE, SW, SE}); }
    float AlongColumns() const { return Steps(W, E, {NW, SW, NE, SE}); }

private:
    float Steps(size_t a, size_t b, std::array<size_t, 4> corners) const {
        const Neighbours& n = *this;
        return std::fabs(n[a] - n[corners[0]]) + std::fabs(n[a] - n[corners[1]]) + std::fabs(n[b] - n[corners[2]]) +
               std::fabs(n[b] - n[corners[3]]);
    }
};
