#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The black level that is left in a picture, from its darkest pixels. It serves callers that develop without the
// camera's own black level; the stages here use that one.
//
// `offset` is the level that is known, `level` the noise expected on top. The answer is 0 for pictures with too few
// dark pixels.

namespace FPixelProc2 {

FColorFloat EstimateBlackOffsetF(const FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& level,
                                 const FColorInt& offset);
// With `fullBlue`, blue tells dark pixels as much as the other channels, and the answer is their plain mean; otherwise
// blue counts half and few pixels give less.
FColorFloat EstimateBlackOffsetF(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat& level,
                                 const FColorInt& offset, bool fullBlue = false);
// In whole numbers, cut off towards 0.
FColorInt EstimateBlackOffset(const FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& level,
                              const FColorInt& offset);

}  // namespace FPixelProc2
