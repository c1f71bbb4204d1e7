#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Scales the gains of a colour balance so that they leave the picture as bright as it is. A black picture has no
// brightness to keep.
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains);
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains);
// The same for an area of the picture. `mean` keeps the area's mean colour for the next call: it is measured when one
// of its channels is not above 0.
template <class Pixel>  // 48RGB, 48SRGB
void AdjustGrayBalanceGains(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome, FColorFloat& mean,
                            FColorFloat& gains);
