#pragma once

#include <array>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Between the highlight pixels that are removed; the first lies one step from the picture's corner.
inline constexpr int kHighlightPixelCols = 16, kHighlightPixelRows = 4;

// Highlight pixels are judged by all samples of a chroma pixel.

// With a blue plane of its own: red, green and the four blue samples. Blue in the chroma picture is their mean.
struct FullSamples {
    static constexpr int kCount = 6, kChroma = 2;
    static constexpr int kBrighterInGhosts = 5;  // one blue sample may miss
    static constexpr bool kHasBluePlane = true;
    using Values = std::array<float, kCount>;
    const FPixmapTemplate<FPixelClassFlt32RGB>& chroma;
    const FPixmapTemplate<FPixelClassFlt32Mono>& blue;

    Values Read(int x, int y) const {
        const FPixelClassFlt32RGB& pixel = *chroma.PixelAt(x, y);
        const FPixelClassFlt32Mono *upper = blue.PixelAt(2 * x, 2 * y), *lower = blue.PixelAt(2 * x, 2 * y + 1);
        return {pixel.r, pixel.g, upper[0], upper[1], lower[0], lower[1]};
    }
    void WriteBlue(int x, int y, const Values& v) const {
        FPixelClassFlt32Mono *upper = blue.PixelAt(2 * x, 2 * y), *lower = blue.PixelAt(2 * x, 2 * y + 1);
        upper[0] = v[2], upper[1] = v[3], lower[0] = v[4], lower[1] = v[5];
    }
    void Write(int x, int y, const Values& v) const {
        *chroma.PixelAt(x, y) = FColorFloat32(v[0], v[1], (v[2] + v[3] + v[4] + v[5]) * 0.25f);
        WriteBlue(x, y, v);
    }
};

// Without one.
struct ChromaSamples {
    static constexpr int kCount = 3, kChroma = 3;
    static constexpr int kBrighterInGhosts = 3;
    static constexpr bool kHasBluePlane = false;
    using Values = std::array<float, kCount>;
    const FPixmapTemplate<FPixelClassFlt32RGB>& chroma;

    Values Read(int x, int y) const {
        const FPixelClassFlt32RGB& pixel = *chroma.PixelAt(x, y);
        return {pixel.r, pixel.g, pixel.b};
    }
    void WriteBlue(int, int, const Values&) const {}
    void Write(int x, int y, const Values& v) const { *chroma.PixelAt(x, y) = FColorFloat32(v[0], v[1], v[2]); }
};
