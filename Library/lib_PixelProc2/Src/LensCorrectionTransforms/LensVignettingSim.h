#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Darkens a 48RGB, 24RGB or 32ARGB map towards the corners of the frame that it is a part of, as a lens does; `corner`
// is the place of its first pixel there. Other maps stay as they are. Both settings count in steps of 0.1 from 0 to 1:
// how dark the corners get, and how far the bright centre reaches.
void LensVignettingSim(FPixmap& image, float strength, float steepness, const FSize& frame, const FPoint& corner);

}  // namespace FPixelProc2
