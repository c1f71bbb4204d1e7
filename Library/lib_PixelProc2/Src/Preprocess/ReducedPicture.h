#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Makes a small frame out of a large one: the picture, a part of the source, comes to cover `place` in the target. The
// border around it takes the colours of its edge.
template <class Pixel>
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, const FRect& picture, FPixmapTemplate<Pixel>& target,
                        const FRect& place);
