#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowCorrection.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {

// Dark columns at the sides of a raw picture, the last one included.
struct ColumnWindow {
    int first, last;
};

// Estimates what each row is too bright by, from dark columns left and right, and smoothes it over `timeConstant` rows.
// Answers the mean; both are multiplied by `scale`. Rows outside the active area count like those inside that lie next
// to them. `commonPattern` gives all channels the same course, each at its own strength. Where a window is too small or
// anything lies outside the picture, all is 0. No stage needs it: it serves earlier cameras.
FColorFloat EstimateRowOffsets(std::span<FColorFloat> rowOffsets, const FPixmapTemplate<FPixelClass48SRGB>& image,
                               const ColumnWindow& left, const ColumnWindow& right, const FColorFloat& diffGain,
                               const FDriftCorrection& drift, double scale, double timeConstant, const FRect& active,
                               bool commonPattern);

}  // namespace FPixelProc2
