#pragma once

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"

inline constexpr int kColReach = 64, kRowReach = 16;           // how far a pixel looks for them
inline constexpr float kClipStart = 11000, kClipRange = 3000;  // levels at which pixels begin to clip

// How unlike a pixel's channel and that of a highlight pixel are. Clipped ones may well be brighter than they seem.
inline Float8 Unlikeness(Float8 pixel, Float8 ramp, float highlight) {
    const Float8 difference = highlight - pixel;
    const Float8 cost = pixel < highlight ? AllFloat8(1e-10f) : AllFloat8(0.01f);
    return (cost * ramp + (1 - ramp) * 0.000001f) * (difference * difference);
}

// Means of the highlight pixels around each of `count` pixels, at most eight, that begin at a multiple of 8: all of
// them see the same ones. `weigh` tells how much one counts, by its distance (a power of e) and what it is unlike in
// each channel. Distances are taken as if each lay one step nearer to the picture's corner than it does.
template <class Weigh>
void MeanHighlightPixels(const FPixmapTemplate<FPixelClassFlt32RGB>& image, int x, int y, int count,
                         const FPixmapTemplate<FPixelClassFlt32RGB>& highlightPixels, int cols, int rows,
                         const Weigh& weigh, FPixelClassFlt32RGB* means) {
    float samples[3][8] = {};
    for (int i = 0; i < count; ++i) {
        const FPixelClassFlt32RGB& pixel = *image.PixelAt(x + i, y);
        samples[0][i] = pixel.r, samples[1][i] = pixel.g, samples[2][i] = pixel.b;
    }
    Float8 pixels[3], ramps[3], sums[3] = {}, weights = {};
    for (int c = 0; c < 3; ++c) {
        pixels[c] = LoadFloat8(samples[c]);
        ramps[c] = Max8(Min8((pixels[c] - kClipStart) / kClipRange, AllFloat8(1)), AllFloat8(0));
    }

    const int left = x < kColReach ? 0 : (x - kColReach) / kHighlightPixelCols,
              right = std::min(cols, (x + kColReach) / kHighlightPixelCols);
    const int top = y < kRowReach ? 0 : (y - kRowReach) / kHighlightPixelRows,
              bottom = std::min(rows, (y + kRowReach) / kHighlightPixelRows);
    const Int8 columns = Int8{0, 1, 2, 3, 4, 5, 6, 7} + x;
    for (int i = top; i < bottom; ++i)
        for (int j = left; j < right; ++j) {
            const FPixelClassFlt32RGB& highlight = *highlightPixels.PixelAt(j, i);
            const Float8 unlike[3] = {Unlikeness(pixels[0], ramps[0], highlight.r),
                                      Unlikeness(pixels[1], ramps[1], highlight.g),
                                      Unlikeness(pixels[2], ramps[2], highlight.b)};
            const Int8 dx = j * kHighlightPixelCols - columns;
            const int dy = i * kHighlightPixelRows - y;
            const Float8 weight = weigh(-0.0015f * ToFloat8(dx * dx + dy * dy), unlike);
            weights += weight;
            sums[0] += weight * highlight.r, sums[1] += weight * highlight.g, sums[2] += weight * highlight.b;
        }
    for (Float8& sum : sums) sum /= Max8(weights, AllFloat8(1e-21f));
    for (int i = 0; i < count; ++i) means[i] = FColorFloat32(sums[0][i], sums[1][i], sums[2][i]);
}
