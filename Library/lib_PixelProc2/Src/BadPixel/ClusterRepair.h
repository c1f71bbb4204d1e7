#pragma once

#include <cstdint>
#include <span>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// The clusters of earlier cameras: their anchors count from 0, a channel code outside 1 to 7 marks nothing, and pixels
// behind the picture's edge count as missing.
struct FBadPixelCluster : FBadPixelClusterZt7 {};

// Fills listed groups of defects, as BadPixelZt7/ClusterRepair.h tells. No stage needs it: it serves earlier cameras.
template <class Pixel>  // 48SRGB, Flt32RGB
void RepairBadPixelClusters(FPixmapTemplate<Pixel>& picture, std::span<const uint16_t> table, uint32_t clusterClass,
                            uint32_t margin);

}  // namespace FPixelProc2
