#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Rebuilds what clips from the sensor's highlight pixels, which are less sensitive, in place and inside `area`. From a
// level of 11000 on a pixel turns into the mean of those around it that it may well be; at 14000 nothing of it is left.
//
// `highlightPixels` holds them side by side, one for each 16 columns and 4 rows; those too bright to have a colour
// become grey. Takes 12 bytes of memory for each pixel of the image.
void OECVer3(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& highlightPixels,
             const FColorFloat32& wbGain, const FRect& area, MEM_INFO& memory);

// What follows no stage needs.

// Spread highlight pixels over a picture of the image's size: each pixel becomes the mean of those around it, of which
// the ones that are like it count most. For the second form they lie a column and a row of highlight pixels farther
// from the corner, and it writes only from the fourth row on; its kernel, 3 x 3 numbers, smoothes the places where they
// lie.
void ResizeBilateral2(FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                      const FPixmapTemplate<FPixelClassFlt32RGB>& highlightPixels);
void ResizeBilateral(FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                     const FPixmapTemplate<FPixelClassFlt32RGB>& highlightPixels, float similarity,
                     const FColorMatrix& kernel);

// Lifts red and blue that clip towards the colour that highlight pixels tell, and green with them, by the weight of
// each channel. `blueWeights` gets what blue was lifted by.
void HLPsRestoCorr(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClassFlt32RGB>& weights,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& highlightColors,
                   FPixmapTemplate<FPixelClassFlt32Mono>& blueWeights);
