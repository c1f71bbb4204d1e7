#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

struct WorkGeometry;

// Makes a small frame out of a preprocessed one, in which the picture covers `active`. At high ISO the source holds a
// binned picture, in the first corner of its active area. The dark border around it takes the colours of its edge.
template <class Pixel>
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, const WorkGeometry& geometry, const FRect& active,
                        FPixmapTemplate<Pixel>& target);
