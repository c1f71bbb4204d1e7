#pragma once

#include <array>
#include <optional>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Highlight pixels see light in their own way, which depends on the aperture and on their place on the sensor. The
// calibration data holds gains that make up for it, as tables for a few apertures; in between they are interpolated.

namespace FPixelProc2 {
// What a channel's gain is without regard to all that. No stage needs it.
inline constexpr FColorFloat32 fHPGAINCONSTANT(3.4704f, 3.6305f, 4.3998f);
}  // namespace FPixelProc2

using HighlightChromaGains = std::array<FPixelProc2::FGainGrid, 3>;  // red, green, mean of the blue samples
using HighlightLumaGains = std::array<FPixelProc2::FGainGrid, 4>;    // blue samples of a 2 x 2 block, row by row

// Tables of at least 13 columns and 16 rows. Nothing when the calibration data lacks one of them.
std::optional<HighlightChromaGains> GenerateSpatialGainHPTablesZt7Chroma(const FCamdata& data, float fstop);
std::optional<HighlightLumaGains> GenerateSpatialGainHPTablesZt7Luma(const FCamdata& data, float fstop);

// Multiplies the highlight pixels of the chroma picture by their gains and, with `gainBlue`, those of the blue plane,
// in place. What has no tables stays as it is.
void ApplyHLPGain(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                  const FPixelProc2::SpecialPixInfo& grid, float fstop, const FCamdata& data, bool gainBlue);

// The smallest gain of the three chroma channels in the middle of the tables' range; 1 without tables.
float CalcMedianOfHLPsGain(const FCamdata& data, float fstop);
