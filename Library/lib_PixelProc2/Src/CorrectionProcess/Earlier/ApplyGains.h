#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"

// Spatial gains as pictures of earlier cameras need them; all work in place. No stage needs them: GainTables.h is what
// the engines do.

namespace FPixelProc2 {

// Multiplies a row by gains spread evenly over it, and by `outGain`.
template <class Pixel>  // 48SRGB, Flt32RGB
void ApplyGains(std::span<Pixel> row, std::span<const FColorFloat32> gainRow, const FColorFloat& outGain);
// Takes the offset away and multiplies by `gain` and by the table of each channel. With one of them missing none
// counts.
template <class Pixel>  // 48SRGB, Flt32RGB
void ApplyGains(FPixmapTemplate<Pixel>& image, const FColorFloat& offset, const GainTable* red, const GainTable* green,
                const GainTable* blue, const FColorFloat& gain);

// Passes blue through a table, but only on the grid of special pixels, without its first row and column.
using ChannelCurves = FCLUTTemplate<uint16_t, FColorUInt16>;
void ApplyLUTForBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const ChannelCurves& lut, const SpecialPixInfo& grid);
void ApplyLUTForBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const ChannelCurves& lut,
                    const SpecialPixInfo& grid);

}  // namespace FPixelProc2
