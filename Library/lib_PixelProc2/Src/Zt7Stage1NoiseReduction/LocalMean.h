#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Smooths flat places of a picture over long distances and stops at edges.

// How flat the picture is around each pixel: 1 where the `window` x `window` pixels around it differ from it by noise
// alone, 0 where all of them differ by more. `factor` is the part of the noise's variance that a squared difference may
// have. Pixels near the edges get 0.
void Zt7CreateEdgeMap(const FPixmapTemplate<FPixelClassFlt32Mono>& map,
                      const FPixmapTemplate<FPixelClassFlt32RGB>& picture,
                      const FPixelProc2::ColorNoiseModelOf<double>& noise, int window, float factor);

// Makes every pixel the mean of its row and then of its column, in place. On the way from pixel to pixel the others'
// weight falls to `map` x `scale`.
void LocalMean(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, const FPixmapTemplate<FPixelClassFlt32Mono>& map,
               float scale);
