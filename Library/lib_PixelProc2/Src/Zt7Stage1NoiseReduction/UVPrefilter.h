#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/SensorNoise.h"

// Prepares a picture for its bilateral filter. `guide` gets the white-balanced colours of `source`, with their chroma
// smoothed over 3 x 3 pixels, or those of a larger radius, where those differ by noise and not by structure. `noise` is
// that of the white-balanced picture.
//
// `marks` says how: 2 where a grey was smoothed, 1 where another colour was smoothed, which fades out towards brighter
// pixels; elsewhere 0.
void UV_ImageFilter(const FPixmapTemplate<FPixelClassFlt32RGB>& guide, const FPixmapTemplate<FPixelClass8Mono>& marks,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& source, const FColorFloat32& gains,
                    const SensorNoise& noise, int radius = 1);
