#pragma once

#include <cstdint>
#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Copy a block of a 5 x 5 matrix: turned clockwise, mirrored at its diagonal, upside down, or left to right.
void RotateMat90Clock(float (*target)[5], const float (*source)[5], short rows, short cols);
void RotateMat90AClock(float (*target)[5], const float (*source)[5], short rows, short cols);
void FlipMatUpDown(float (*target)[5], const float (*source)[5], short rows, short cols);
void FlipMatLeftRight(float (*target)[5], const float (*source)[5], short rows, short cols);

namespace FPixelProc2 {

// Listed groups of defects are filled pixel by pixel, in place: each gets the value of the pixel nearby whose
// surroundings match best, turned or mirrored. `table` is the entry of the calibration data; its clusters of one class
// are repaired. The search reaches as far around a cluster as the table says, but no farther than `margin`. A cluster
// with another number of pixels than it lists throws FException.

// Pixels marked in `marks` (may be null) stay.
void RepairBadPixelClustersZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const uint16_t> table,
                               uint32_t clusterClass, uint32_t margin, const FPixmapTemplate<FPixelClass8Mono>* marks,
                               const Readout& readout);
void RepairBadPixelClustersBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, std::span<const uint16_t> table,
                                   uint32_t clusterClass, uint32_t margin, const Readout& readout);

}  // namespace FPixelProc2
