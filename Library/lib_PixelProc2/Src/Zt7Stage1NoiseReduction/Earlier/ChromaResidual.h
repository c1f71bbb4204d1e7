#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The ratio of a picture's channels to those of the same picture at half its size: 1000 where they differ by no more
// than 3 %. With a `compression` above 0 both are compressed before, around that level. No stage needs this.
void CreateChromaResid(const FPixmapTemplate<FPixelClass48SRGB>& residual,
                       const FPixmapTemplate<FPixelClassFlt32RGB>& half,
                       const FPixmapTemplate<FPixelClassFlt32RGB>& picture, float compression);
