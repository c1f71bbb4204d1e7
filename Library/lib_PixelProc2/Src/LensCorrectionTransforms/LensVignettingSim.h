#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Darkens a picture towards the corners of the frame, as a lens does. The picture may be a part of the frame; `corner`
// is the place of its first pixel there. Both settings count in steps of 0.1 from 0 to 1: how dark the corners get, and
// how far the bright centre reaches. 48RGB, 24RGB and 32ARGB maps; others stay as they are.
void LensVignettingSim(FPixmap& image, float strength, float steepness, const FSize& frame, const FPoint& corner);

}  // namespace FPixelProc2
