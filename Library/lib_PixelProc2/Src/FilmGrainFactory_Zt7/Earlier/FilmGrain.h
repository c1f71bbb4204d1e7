#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The steps of an older way, for signed pictures whose third channel carries the grain itself.

// The grain, in units of 1000, that a share of the pixels comes to. Shares count from 0 to 9999.
int index_s(double size, uint32_t share);
// Writes the raw grain.
void buildGrain(const FPixmapTemplate<FPixelClass48SRGB>& image, FPoint origin, double size, uint32_t seed);
// Blends each sample, here of the third channel, with its neighbours; the outermost ones stay.
void AppyGaussian(const FPixmapTemplate<FPixelClass48SRGB>& image, float spread);
void AppyGaussian(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, float spread);
// The mean of what the third channel holds.
float FindMeanofGrain(const FPixmapTemplate<FPixelClass48SRGB>& image);
// Starts the C library's random numbers anew, by the time, and answers the 256th.
int settable();
