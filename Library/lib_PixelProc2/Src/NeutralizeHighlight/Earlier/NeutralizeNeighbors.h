#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizationValues.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Pixels far beyond saturation make reddish ones beside them neutral, in place; they themselves stay. The two outermost
// columns neither do nor are tested. No stage needs it: it serves earlier cameras.

// Around pixels of `row`, which lies between the other two.
void NeutralizeNeighborsRow1(std::span<FPixelClass48SRGB> row, FPixelClass48SRGB* above, FPixelClass48SRGB* below,
                             const NeutralizationValues& values);
// Around pixels of the rows above and below, and farther along the rows.
void NeutralizeNeighborsRow2(std::span<FPixelClass48SRGB> row, FPixelClass48SRGB* above, FPixelClass48SRGB* below,
                             const NeutralizationValues& values);
void NeutralizeNeighborsZt6(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat& neutral,
                            const FColorFloat& saturation);

}  // namespace FPixelProc2
