#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Pictures of high ISO become smaller and quieter: each `factor` x `factor` pixels become their mean.
struct Binning {
    int factor = 2;
    FRect activeArea;   // keeps its upper left corner
    FRect countedArea;  // pixels outside it are left out of the means

    // The same for a picture that is so many times as fine.
    Binning operator*(int scale) const;
};

// Of a frame whose active area this is, in pixels of the work grid.
Binning GetBinning(int factor, const FRect& activeArea, FSize frame, const SensorProfile& profile);

// The target may be the picture itself or a smaller map over its pixels: it begins where the picture does, and is 0
// around what has become of it. Whole numbers are rounded.
//
// Takes up to a quarter of the picture's size in memory.
template <class Pixel>
void DoBinning(const FPixmapTemplate<Pixel>& picture, const Binning& binning, const FPixmapTemplate<Pixel>& target,
               MEM_INFO& memory);
