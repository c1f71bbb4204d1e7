#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// Listed defects of the chroma picture get the colour of their neighbours, in place and in the order of the list, if
// they stand out from them by more than the noise. `forced` ones need not, unless blue is sound. Pixels marked in
// `marks` (may be null) stay.

// Those with eight usable neighbours. `colors` takes the picture to the colours that are compared.
void ReplaceBadPixelsSingleZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const FBadPixelZt7> defects,
                               const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks,
                               const ColorNoiseModel& noise, const FColorMatrix& colors, bool forced,
                               uint32_t cameraType);
// Those with fewer.
void ReplaceBadPixelsZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const FBadPixelZt7> defects,
                         const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks,
                         const ColorNoiseModel& noise, bool forced);

}  // namespace FPixelProc2
