#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"

// Where many ghosts gather, the four blue samples of a pixel differ in a fine pattern. They get the level of the first
// one, the more the denser the ghosts are and the smoother the place is; edges stay. Afterwards the ghost map holds 253
// at highlight pixels of such areas.
//
// Takes 16 bytes of memory for each chroma pixel, if there is anything to do.
void Zt7RemoveGhostPattern(const FullSamples& samples, FPixmapTemplate<FPixelClass8Mono>& ghostMap, MEM_INFO& memory);
void Zt7RemoveGhostPatternLowRes(FPixmapTemplate<FPixelClass8Mono>& ghostMap);  // only rewrites the map
