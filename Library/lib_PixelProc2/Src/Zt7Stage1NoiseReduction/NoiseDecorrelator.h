#pragma once

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Pulls every pixel towards the mean of each 3 x 3 window that it lies in, the more the nearer it is to that mean in
// terms of noise. The pictures are two of one size. `frames` are those of a composition, null for a single exposure.
// `gains` (may be null) are what the pixels were divided by since the noise model held; with them frames don't count.
void NDCR(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
          const PresentFrames* frames, const FPixmapTemplate<FPixelClassFlt32Mono>* gains = nullptr);
