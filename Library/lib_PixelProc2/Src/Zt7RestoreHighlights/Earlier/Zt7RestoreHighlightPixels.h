#pragma once

#include <atomic>
#include <span>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Two first versions of the highlight restoration. No stage needs them: Zt7KestaHighlightRestoration2 is what the
// engines do.

// From `clip` on a channel clips. In `area` such channels are rebuilt from the ratios of highlight pixels and, 40
// pixels inside the picture, of sound neighbours; without `restores` levels just end there. `map`, of the picture's
// size, gets 1 where all channels clip. With `skips` it gets 1 where any does, and only the colour of highlight pixels
// is mended. Once `cancel` (or null) is set the picture stays as it is, or half done. Takes 16 bytes of memory for each
// pixel.
void Zt7RestoreHighlightPixels(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass8Mono>& map,
                               float clip, bool restores, bool skips,
                               std::span<const FPixelProc2::FBadPixelZt7> defects, const FRect& area,
                               const std::atomic<bool>* cancel, MEM_INFO& memory);

struct HighlightMixing {
    float clip = 14000;
    FColorFloat32 wbGain = {1, 1, 1};  // a channel without a usable gain makes all of them 1
    float isoGain = 1;
    float highlightGain = 1;                // by how much highlight pixels are too bright
    FPixelProc2::SpecialPixInfo grid = {};  // only how many highlight pixels there are
};
// Takes light that spills out of clipped green away (see HighlightBlooming.h about `weights`), and gives bright pixels
// the colour of the highlight pixels around; not with `skips`. Takes 14 bytes of memory for each pixel, 24 for each
// highlight pixel, and what ResizeImage needs.
void Zt7KestaHighlightRestoration(FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                  FPixmapTemplate<FPixelClass8Mono>& weights, const HighlightMixing& mixing, bool skips,
                                  MEM_INFO& memory);
