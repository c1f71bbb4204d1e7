#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// What else the module offers to find and treat saturated places, though no stage needs it. Row ranges include their
// last row.

// Marks the pixels whose green is clipped: 1 there and where `previous` is 1 or more, else 0. The first row and the
// outer columns stay as they are. The gains are those of the white balance and the capture's ISO gain.
void CreateSatMap(const FPixmapTemplate<FPixelClassFlt32Mono>& map, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                  const FPixmapTemplate<FPixelClassFlt32Mono>& previous, const FColorFloat& gains, float isoGain,
                  int firstRow, int lastRow);
// The same test for one colour.
float FindSaturation(const FColorFloat32& color, float factor);
// 1 for pixels that reach the threshold in any channel or, two pixels off the border, touch one that does; else 0.
void GenerateSatMapHN(const FPixmapTemplate<FPixelClass8Mono>& map, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                      float threshold);
// Sets 1 where the mask has 1 or five neighbours with 1. All others, and the border, stay as they are.
void Dilation(const FPixmapTemplate<FPixelClassFlt32Mono>& out, const FPixmapTemplate<FPixelClassFlt32Mono>& in);
// The larger of a pixel and the mean of its window, where that lies inside.
void MonoAveragingFilter(const FPixmapTemplate<FPixelClassFlt32Mono>& out,
                         const FPixmapTemplate<FPixelClassFlt32Mono>& in, int radius, int firstRow, int lastRow);

void SortRGBDescendZt7(FColorFloat32& color);
// Only balances white.
void NewNeutralizationKESTA(const FPixmapTemplate<FPixelClassFlt32RGB>& out,
                            const FPixmapTemplate<FPixelClassFlt32RGB>& in, const FColorFloat& gains);
