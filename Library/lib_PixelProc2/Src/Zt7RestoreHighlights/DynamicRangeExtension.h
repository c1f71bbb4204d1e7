#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Estimates a channel that clips, or nearly so, from the other two. How the colours of bright areas relate is learnt
// from the picture itself, inside `area`.
//
// The picture is white-balanced and changed in place; `clip` tells where its channels clip. Pixels with two clipped
// channels become grey. `map`, of the picture's size or null, gets 1, 2 and 4 added for estimated red, green and blue,
// 0 elsewhere.
void DynamicRangeExtensionWithSelfDeterminedLUT(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat32& clip,
                                                const FRect& area, FPixmapTemplate<FPixelClass8Mono>* map);
