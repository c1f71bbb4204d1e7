#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The sensor's phase-detect pixels, which lie on a fixed grid, see less light than others. Both functions lift them, in
// place, and change nothing when the calibration data lacks their gains.

void Zt7FPPDCorrectionChroma(FPixmapTemplate<FPixelClassFlt32RGB>& picture, const FCamdata& data, bool onlyRedAndGreen,
                             const SensorProfile& profile, const Readout& readout);

// On the blue plane they are pairs, one above the other. Where selected defects or the picture itself make gains
// unreliable, a pair is made from its surroundings.
void Zt7FPPDCorrectionLuma(FPixmapTemplate<FPixelClassFlt32Mono>& plane,
                           std::span<const FPixelProc2::FBadPixelLumaZt7> defects,
                           const FPixelProc2::DefectSelection& selection, const FCamdata& data,
                           const SensorProfile& profile);
