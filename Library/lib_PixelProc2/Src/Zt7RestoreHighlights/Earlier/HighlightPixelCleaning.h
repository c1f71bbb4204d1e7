#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/SaturationMap.h"

// What the highlight restoration of earlier cameras does about single pixels: highlight pixels, which lie at the rows
// 4, 8, 12 ... and columns 16, 32, 48 ..., and listed defects. No stage needs it.

// Keeps the chroma of highlight pixels within that of their neighbours, without the outermost value on each side.
void HPColorCheck(FPixmapTemplate<FPixelClassFlt32RGB>& image);

// Replaces highlight pixels that clip by the median of the 3 x 3 pixels there, or by the mean of the others.
void HPSatHLPRemoval(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SaturationMap& saturation, bool median);

// Marks listed defects by 1.
void CreateBadPixMap(FPixmapTemplate<FPixelClass8Mono>& map, std::span<const FPixelProc2::FBadPixelZt7> defects);

// Copies the picture; listed defects in clipped areas become the median of the 3 x 3 pixels there.
void HPBadPixelRemoval(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& target,
                       const SaturationMap& saturation, std::span<const FPixelProc2::FBadPixelZt7> defects);

// Copies the picture. At the rows 18, 22, 26 ... and columns 16, 32, 48 ... green and blue come down to the second
// highest among the pixels 4, 8, 12 and 16 rows and 16 columns away, as far as the clipped area reaches there.
void HPOutlierRemoval(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& target,
                      const SaturationMap& saturation);
