#pragma once

#include <array>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"

namespace FPixelProc2 {

// Highlight pixels lie on a grid of the chroma picture. Their gain tables have a column for every 16 columns of that
// grid and a row for every 32 of its rows; 184 x 472 pixels of the grid are corrected, as far as they lie in the
// picture. All work in place.

void ApplySpatialGainHPChroma(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                              const GainTable& red, const GainTable& green, const GainTable& blue);
// The same for a picture of highlight pixels alone, side by side from the grid's start on.
void ApplySpatialGainHPChroma2(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                               const GainTable& red, const GainTable& green, const GainTable& blue);
// The 2 x 2 samples of the blue plane at each highlight pixel, a table each, row by row.
void ApplySpatialGainHPLuma(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const SpecialPixInfo& grid,
                            const GainTable& b0, const GainTable& b1, const GainTable& b2, const GainTable& b3);

// Copy highlight pixels to a small picture, side by side, and back; as many as it has room for. Of the blue plane they
// take every other row of the grid and the left half of its columns. No stage needs them.
using HighlightPixelPlanes = std::array<FPixmapTemplate<FPixelClassFlt32Mono>, 4>;  // of each 2 x 2 block, row by row
void ExtractHPFromLuma(HighlightPixelPlanes& pixels, const FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane,
                       const SpecialPixInfo& grid);
void ExtractHPFromChroma(FPixmapTemplate<FPixelClassFlt32RGB>& pixels,
                         const FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid);
void RearrangeHPToBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const HighlightPixelPlanes& pixels,
                      const SpecialPixInfo& grid);
void RearrangeHPToBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClassFlt32RGB>& pixels,
                      const SpecialPixInfo& grid);  // blue only

}  // namespace FPixelProc2
