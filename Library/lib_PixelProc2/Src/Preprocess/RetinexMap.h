#pragma once

#include <atomic>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// For each pixel of a preprocessed picture, how much darker it is than what surrounds it: 1024 x natural logarithm.
// Beyond the active area the map repeats its edge.
//
// Takes 8 bytes of memory for each pixel of the picture.
void MakeRetinexMap(const FPixmapTemplate<FPixelClass16SMono>& map, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                    const FRect& activeArea, const FPixelProc2::RetinexCapture& capture, MEM_INFO& memory,
                    const std::atomic<bool>* cancel);

// Makes a picture half as large each way, inside a rectangle of the target. The kernel weighs the four pixels that a
// new one covers and those around them, so the rectangle ends two pixels before the last column and row.
void SimpleResize0p5(const FPixmapTemplate<FPixelClassFlt32RGB>& source,
                     const FPixmapTemplate<FPixelClassFlt32RGB>& target, const float (&kernel)[4][4],
                     const FRect& rectangle);

// Copies a picture. Inside `area`, but not at the picture's edges, each channel stays within the range of its eight
// neighbours.
void SimpleDespeckle(const FPixmapTemplate<FPixelClassFlt32RGB>& source,
                     const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FRect& area);

// Makes a map twice as large each way. The bits are those of ResizeImage with cubic weights, cut off to whole numbers.
// An odd last column or row repeats the one before it.
void EnlargeMap(const FPixmapTemplate<FPixelClass16SMono>& half, const FPixmapTemplate<FPixelClass16SMono>& map);
