#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Film grain of black-and-white pictures. Their channels are equal, so the third one carries the grain to the output:
// 32767 and the grain in thousandths, in 16 bits.
//
// The grain of a pixel depends only on its place in the whole image, on the settings and on `seed`; `origin` tells
// where in the image the picture's corner lies. Only the picture's outermost pixels differ. Size and softness go from
// 0 to 1.
void InsertGrains(const FPixmapTemplate<FPixelClass48RGB>& image, FPoint origin, double size, double softness,
                  uint32_t seed);

// Fills the third channel with the first one again.
template <class Pixel>  // 48RGB, 48SRGB
void RemoveGrains(const FPixmapTemplate<Pixel>& image);

// The mean of what the third channel holds, read as signed.
float FindMeanofGrain(const FPixmapTemplate<FPixelClass48SRGB>& image);

// The steps of an older way, for signed pictures whose third channel carries the grain itself. No stage takes them.
//
// The grain, in units of 1000, that a share of the pixels comes to. Shares count from 0 to 9999.
int index_s(double size, uint32_t share);
// Writes the raw grain.
void buildGrain(const FPixmapTemplate<FPixelClass48SRGB>& image, FPoint origin, double size, uint32_t seed);
// Blends each sample, here of the third channel, with its neighbours; the outermost ones stay.
void AppyGaussian(const FPixmapTemplate<FPixelClass48SRGB>& image, float spread);
void AppyGaussian(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, float spread);
// Starts the C library's random numbers anew, by the time, and answers the 256th.
int settable();
