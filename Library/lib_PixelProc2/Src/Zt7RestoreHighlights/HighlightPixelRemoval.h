#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// Takes the older sensor's highlight pixels out of the picture: one that leaves the range of its eight neighbours by
// more than noise becomes their nearest value. They lie at the chroma rows 4, 8, 12 ... and columns 16, 32, 48 ..., but
// not in the last column.
//
// Some shine brighter than all around them: ghosts. Where they gather, they are pulled down and the pattern is removed
// that they leave in the blue plane. The ghost map, of the chroma picture's size, is written whole: 253 in such areas;
// below 8 elsewhere, where it means nothing.
//
// `saturated` is 1 where the picture clips. There a highlight pixel keeps its colour; with `saturatedToMaximum` it
// takes the largest values around it.

// The blue plane has twice the columns and rows of the chroma picture. Takes up to 16 bytes of memory for each chroma
// pixel.
void Zt7HPRemoval(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                  const FPixmapTemplate<FPixelClass8Mono>& saturated, FPixmapTemplate<FPixelClass8Mono>& ghostMap,
                  const FPixelProc2::ColorNoiseModel& chromaNoise, const FPixelProc2::NoiseModel& blueNoise,
                  bool saturatedToMaximum, MEM_INFO& memory);
// For a picture without a blue plane of its own.
void Zt7HPRemovalLowRes(FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                        const FPixmapTemplate<FPixelClass8Mono>& saturated, FPixmapTemplate<FPixelClass8Mono>& ghostMap,
                        const FPixelProc2::ColorNoiseModel& chromaNoise, bool saturatedToMaximum);

// Replaces highlight pixels that are unlike all of their neighbours by the pixel, at most 5 away, whose surroundings
// are most like theirs. Made for frames of a composition; no stage needs it.
void Zt7HPRemoval_MXD(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                      const FPixmapTemplate<FPixelClass8Mono>& saturated,
                      const FPixelProc2::ColorNoiseModel& chromaNoise);
