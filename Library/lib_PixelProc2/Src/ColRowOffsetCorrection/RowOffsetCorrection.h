#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Takes row noise away: a small offset that a whole row has in each channel. No stage needs it.

namespace FPixelProc2 {

// How far it is. The report gets a number that starts at `start` and grows by `span` in all; it answers 1 to cancel.
struct CorrectionProgress {
    int (*report)(int) = nullptr;
    float start = 0, span = 0;
};

// In place and inside `area`. Offsets are what square patches of several sizes have in common beyond a smooth surface,
// where channels vary independently of each other. One beyond 12 times its limit, or 19.2 times from a level of 800 on,
// is left alone. Once `cancel` is set the picture stays as it is.
void CROffsetCorrection(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FRect& area, float level,
                        const FColorFloat& limits, const CorrectionProgress& progress, bool& cancel);

// Corrects the blue plane that belongs to a chroma picture, and has twice its columns and rows, in 8 x 2 tiles.
void DoZt7CROC(const FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue);

}  // namespace FPixelProc2
