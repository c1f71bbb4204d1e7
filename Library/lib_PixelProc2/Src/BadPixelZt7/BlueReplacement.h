#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Listed defects of the blue plane get the value of their neighbours or, in textured surroundings, that of the pixel
// nearby whose surroundings match best; in place and in the order of the list.
//
// Both passes share a map of the plane's size, zero at the start: 2 is a defect, 1 a repaired one.

// Those with eight usable neighbours. Fills the map first; does nothing without one.
void BadPixelDirectionalCorrectionSingleBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane,
                                                std::span<const FBadPixelLumaZt7> defects,
                                                const DefectSelection& selection,
                                                const FPixmapTemplate<FPixelClass8Mono>* marks);
// Those with fewer, which the first pass left. The map may be null.
void ReplaceBadPixelsBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, std::span<const FBadPixelLumaZt7> defects,
                             const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks);

}  // namespace FPixelProc2
