#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Small tools for masks around clipped highlights. No stage needs them. Masks are 1 or 0.

// For each channel, whether it reaches its level.
FColorFloat32 MakeMaskForNorPix(const FColorFloat32& color, const FColorFloat32& level);
FColorUInt16 MakeMaskForNorPixInt16(const FColorFloat32& color, const FColorFloat32& level);
inline float MakeMaskForNorPixMono(float value, float level) { return value >= level; }
// For each channel, how far it lies above its level, in parts of `range`: 0 to 1.
FColorFloat32 MakeMaskForNorPix2(const FColorFloat32& color, const FColorFloat32& level, float range);
// The first for a whole picture; only green for a mono mask.
void MakeMaskForBlooming(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32RGB>& mask,
                         const FColorFloat32& level);
void MakeMaskForBloomingMono(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                             FPixmapTemplate<FPixelClassFlt32Mono>& mask, const FColorFloat32& level);
// Into a mask of integers; besides, pixels of which two channels or more reach their levels become grey, at the median
// of the three levels.
void MakeMaskForBlooming(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass48RGB>& mask,
                         const FColorFloat32& level);
// Of a picture and such a mask: where any channel clips, and where the least channel, in the colours of the matrix, is
// below a level.
template <class Mask, class Map>  // Flt32RGB and Flt32Mono, or 48RGB and 16Mono
void MakeSatMapMin(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<Mask>& clips,
                   FPixmapTemplate<Map>& anyClips, FPixmapTemplate<Map>& dark, float level, const FColorMatrix& matrix);
// Pixels whose mask is 1 in all channels become grey, at the median of their own.
void MakeIMGUsingMask(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClassFlt32RGB>& mask);

// A mask of 3 x 3 cells grown (each cell is 1 if one of those around it is) or shrunk (if all are).
template <class T>  // float, uint16_t
using MaskTile = std::array<T, 9>;
enum class Morphology { Dilate, Erode };
template <class T>
MaskTile<T> ImgDilateErode(const MaskTile<T>& tile, Morphology mode);

// Of 3 x 3 values, which are left in order.
float Median3by3(std::array<float, 9>& values);
float Max3by3(std::array<float, 9>& values);

// The colour at x on the line through two others.
struct LinearMatrix {
    FColorFloat32 color;
    int position;
};
FColorFloat32 LinearInterpo(int x, const LinearMatrix& a, const LinearMatrix& b);

// The bytes in reverse order.
constexpr uint32_t LongSwap(uint32_t value) { return __builtin_bswap32(value); }

// Unpacks a map that has a bit for each pixel, the first one in the highest bit of the first byte.
void DecodeSaturationMap(std::span<const uint8_t> bits, uint8_t* pixels);
