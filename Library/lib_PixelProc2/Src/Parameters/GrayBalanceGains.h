#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Scales the gains of a colour balance so that they leave the picture as bright as it is. A black picture has no
// brightness to keep.
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains);
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains);
