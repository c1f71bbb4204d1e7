#pragma once

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

struct stNewhighlightData;

// Light that spills out of clipped highlights gives the pixels beside them a false colour. Pictures are white-balanced
// here.

// The bits of a clip map.
inline constexpr uint8_t kGreenClips = 1;  // or nearly so
inline constexpr uint8_t kClips = 2;       // some channel
inline constexpr uint8_t kFalseColor = 4;  // some channels are cut off and others not

// Whether the least channel, in the colours of the matrix, lies below a level.
inline bool IsDark(const FColorFloat32& pixel, const FColorMatrix& matrix, float level) {
    const FColorFloat32 color = matrix * pixel;
    return std::trunc(std::min({color.r, color.g, color.b})) < level;
}

// Writes the saturation map (see HighlightRestoration.h) and, unless it is null, marks by 1 in `bloom` what
// NewBloomingCorr has to replace: dark colours along the border of clipped areas, and coloured pixels beside a much
// brighter one that clips.
void PreBloomingCorr(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                     const FPixmapTemplate<FPixelClass8Mono>& clipMap, const stNewhighlightData& capture,
                     FPixmapTemplate<FPixelClass8Mono>& saturationMap, const FPixmapTemplate<FPixelClass8Mono>* bloom);

// Each marked pixel gets the colour between the nearest unmarked ones of its row and of its column, at its own
// brightness. Where one of these is false, it keeps its own colour: overexposed yellow would get a magenta rim.
void NewBloomingCorr(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClass8Mono>& clipMap,
                     const FPixmapTemplate<FPixelClass8Mono>& bloom);
