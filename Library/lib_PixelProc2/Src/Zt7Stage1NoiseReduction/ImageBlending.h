#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Put the results of the full and the half resolution together: fine colour noise is gone from the first, coarse noise
// from the second. `target` may be `fine`, except where said.

// Takes `fine` at texture and edges and `coarse` elsewhere, but never `coarse` for bright pixels of `original`, the
// picture before noise reduction. What is brightest, after the channels were multiplied by `weights`, stays as in the
// original; without weights nothing does. `target` is another picture than `fine`.
void BlendByTexture(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& fine,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& coarse,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& original, const FColorFloat32* weights);

// Takes `coarse` in the shadows, the less the more it differs from `fine`, unless differences don't count. At least
// `leastWeight` of it is taken; then its part is multiplied by `factor`.
void BlendImages(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& fine,
                 const FPixmapTemplate<FPixelClassFlt32RGB>& coarse, float leastWeight, float factor,
                 bool differencesCount = true);
