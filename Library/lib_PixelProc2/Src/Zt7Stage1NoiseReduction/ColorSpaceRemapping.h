#pragma once

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Colours that the sensor sees keep certain relations between its layers; noise scatters them. Pulls green and then red
// back to the nearest of these relations, as far as noise explains the distance. Blue stays, and so do pixels with a
// channel that is not above 0. The pictures are two of one size. `balance` are the gains of the white balance, `frames`
// those of a composition, null where `noise` tells all. `gains` (may be null) are what the pixels were divided by since
// the noise model held; with them frames don't count.
void CSR(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
         const FColorFloat& balance, const FPixelProc2::ColorNoiseModelOf<double>& noise, const PresentFrames* frames,
         const FPixmapTemplate<FPixelClassFlt32Mono>* gains = nullptr);
