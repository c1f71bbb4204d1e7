#pragma once

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/SaturationMap.h"
#include "Library/lib_Util/Src/FRect.h"

// Rebuilds clipped channels of earlier cameras from highlight pixels and from what doesn't clip nearby. No stage needs
// it: Zt7KestaHighlightRestoration2 is what the engines do.

// The bits of a restore map: kinds of clipping that a pixel or those around it have.
struct ClippedArea {
    enum : uint8_t { All = 1, Red = 2, Green = 4, TwoChannels = 8 };
};
void CreateRestoreMaps(const SaturationMap& saturation, FPixmapTemplate<FPixelClass8Mono>& areas);

// In the map of what remains for RestoreSmallFeatures: pixels that clip in all channels. Others have the bits of
// Clipped where no highlight pixel lies in the same kind of area, else 0.
inline constexpr uint8_t kAllClipped = 17;

// Works in place, in `area`. With `restores` false it only ends the levels at the threshold. Where nothing can be told,
// as at defects, a channel gets the level of red. Highlight pixels beyond the picture are taken at its edge.
void HPRestoration(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SaturationMap& saturation,
                   const FPixmapTemplate<FPixelClass8Mono>& areas, FPixmapTemplate<FPixelClass8Mono>& remaining,
                   const FPixmapTemplate<FPixelClass8Mono>& defects, bool restores, float threshold, const FRect& area);

// Restores what remains from the nearest pixels of the same row and column with which nothing is wrong, 40 pixels
// inside the picture. Reads `image` and writes to `target`.
void RestoreSmallFeatures(FPixmapTemplate<FPixelClassFlt32RGB>& target,
                          const FPixmapTemplate<FPixelClassFlt32RGB>& image, const SaturationMap& saturation,
                          FPixmapTemplate<FPixelClass8Mono>& remaining);
