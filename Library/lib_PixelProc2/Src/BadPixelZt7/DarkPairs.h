#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Pixels of the blue plane that lie one above the other and are both too dark.

namespace FPixelProc2 {

// Brightens the listed ones towards their brightest sound neighbour, by what the list allows at most.
void DarkPixelPairOffsetBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, std::span<const FBadPixelLumaZt7> defects,
                                const DefectSelection& selection, const FCamdata& data, const SensorProfile& profile,
                                uint32_t cameraType);

// Finds others, darker than all around them by `least` and by `threshold` times the noise, and fills them.
void DespeckleDarkPairsBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const NoiseModel& noise, float threshold,
                               float least);

}  // namespace FPixelProc2
