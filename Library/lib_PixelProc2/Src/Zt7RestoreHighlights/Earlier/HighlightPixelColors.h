#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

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
