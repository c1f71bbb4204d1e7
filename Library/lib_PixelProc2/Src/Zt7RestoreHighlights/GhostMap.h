#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"

// Where highlight pixels outshine all around them, and in large numbers, they are ghosts of a light elsewhere. The
// ghost map has the size of the chroma picture and is 0 but at highlight pixels.
enum GhostBits : uint8_t {
    kGhost = 1,       // a ghost
    kManyGhosts = 2,  // at least 7 of the 27 highlight pixels around it are
    kSomeGhosts = 4,  // at least 2
};

// Highlight pixels around (x, y), one column and `reach` rows of them to each side, that have one of these bits. Those
// beyond the map are taken at its edge.
int CountAround(const FPixmapTemplate<FPixelClass8Mono>& ghostMap, int x, int y, int reach, int bits);

// Sets the other two bits from the first. Answers whether there are many ghosts anywhere.
bool FillGhostMap(FPixmapTemplate<FPixelClass8Mono>& ghostMap);

// Pulls ghosts and their neighbours down to what lies around them, in place, if there are at least 100 in company.
template <class Samples>  // FullSamples, ChromaSamples
void Zt7GhostRemoval(const Samples& samples, const FPixmapTemplate<FPixelClass8Mono>& ghostMap);
