#pragma once

#include <cstdint>
#include <memory>

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Cuts, scales and turns a picture in one pass.
//
// The source rectangle becomes an image of `output` size, turned clockwise by `rotation` degrees; a multiple of 90,
// else FExceptionPixelProc2 is thrown. Of that image the part `crop` is written, its corner to the target's first
// pixel. Callers keep the crop inside the output, and the target has room for it.
//
// At equal sizes pixels are copied. Otherwise each is blended from 4 x 4 source pixels, those around the source
// rectangle among them. Where the source map ends less than 2 pixels away there is a marker instead: (8000, 0, 0) or
// 8000, in 8 bits its low byte; in float colour black, in float mono the nearest sample. Whole-number samples are
// limited to what they hold.
namespace FPixelProc2 {

// Colour: from a picture of 48RGB, 48SRGB or Flt32RGB pixels into one of the same kind, or from Flt32RGB into 48SRGB.
// `clamp` limits blended samples to 0..32767. The result is the scale factor, 1 for a copy: the output's size along the
// source's rows by the columns of the full image.
template <class Source, class Target>
double CropSizeRotateZt6(const FPixmapTemplate<Source>* source, FRect sourceRect, FSize fullImage, FSize output,
                         FRect crop, unsigned int rotation, bool clamp, FPixmapTemplate<Target>* target);

// Planes: from 8Mono, 16SMono or Flt32Mono into the same, or from Flt32Mono into the blue channel of a colour picture,
// whose other channels stay.
template <class Source, class Target>
void CropSizeRotateMono(const FPixmapTemplate<Source>* source, FRect sourceRect, FSize fullImage, FSize output,
                        FRect crop, unsigned int rotation, FPixmapTemplate<Target>* target);

// Colour through a tone curve, and its luma. Where green exceeds both red and blue it is lifted further, in the end by
// `strength` x (range / 2) squared x 4.
double CropSizeRotateMore(const FPixmapTemplate<FPixelClass48SRGB>* source, FRect sourceRect, FSize fullImage,
                          FSize output, FRect crop, unsigned int rotation,
                          const FLUTTemplate<short, FColorInt16>* curve, FPixmapTemplate<FPixelClass48SRGB>* target,
                          FPixmapTemplate<FPixelClass16SMono>* luma, double strength, int range, int unused);

// Cut a loupe picture out of its margins and turn it, without scaling. `crop` tells the size of the result, `inner` the
// corner of the wanted part in the source. Rotations other than 0, 90, 180 and 270 copy nothing.
template <class Pixel>  // 16SMono, Flt32Mono
void DeleteMarginLoupeLuma(const FPixmapTemplate<Pixel>* source, FPixmapTemplate<Pixel>* target, FRect crop,
                           FRect inner, unsigned int rotation);
template <class Pixel>  // 48RGB, 48SRGB
void DeleteMarginLoupeChroma(const FPixmapTemplate<Pixel>* source, FPixmapTemplate<Pixel>* target, FRect crop,
                             FRect inner, unsigned int rotation);

}  // namespace FPixelProc2

// The blending weights for 16 x 16 places between the pixels of a picture scaled by these factors: for each place, row
// by row, a block of 4 x 4 that adds up to 1.
std::unique_ptr<float[]> MakeInterpKernel(double scaleX, double scaleY);
