#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Small tools for masks around clipped highlights. No stage needs them. Masks are 1 or 0.

// For each channel, whether it reaches its level.
FColorFloat32 MakeMaskForNorPix(const FColorFloat32& color, const FColorFloat32& level);
// For each channel, how far it lies above its level, in parts of `range`: 0 to 1.
FColorFloat32 MakeMaskForNorPix2(const FColorFloat32& color, const FColorFloat32& level, float range);
// The first for a whole picture; only green for a mono mask.
void MakeMaskForBlooming(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& mask,
                         const FColorFloat32& level);
void MakeMaskForBloomingMono(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                             FPixmapTemplate<FPixelClassFlt32Mono>& mask, const FColorFloat32& level);
// Pixels whose mask is 1 in all channels become grey, at the median of their own.
void MakeIMGUsingMask(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClassFlt32RGB>& mask);

// A mask of 3 x 3 cells grown (each cell is 1 if one of those around it is) or shrunk (if all are).
using MaskTile = std::array<float, 9>;
enum class Morphology { Dilate, Erode };
MaskTile ImgDilateErode(const MaskTile& tile, Morphology mode);

// The colour at x on the line through two others.
struct LinearMatrix {
    FColorFloat32 color;
    int position;
};
FColorFloat32 LinearInterpo(int x, const LinearMatrix& a, const LinearMatrix& b);

// Unpacks a map that has a bit for each pixel, the first one in the highest bit of the first byte.
void DecodeSaturationMap(std::span<const uint8_t> bits, uint8_t* pixels);
