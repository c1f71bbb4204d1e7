#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "interface/EngineInterface.h"

// Detail as pictures of their own. No stage needs them. Layers hold four steps to a level; those made of a picture
// leave its outermost pixels as they are.

// The detail of each channel that stands out from noise. Negative samples count as 0.
void CreateColorSharpL(const FPixmapTemplate<FPixelClass48SRGB>& layer, const FPixmapTemplate<FPixelClass48SRGB>& image,
                       float gain);
// Adds such a layer `amount` times. Small pictures get less.
void ApplyColorSharpL(const FPixmapTemplate<FPixelClass48RGB>& target, const FPixmapTemplate<FPixelClass48RGB>& source,
                      const FPixmapTemplate<FPixelClass48SRGB>& layer, float amount, EImageSize imageSize);

namespace FPixelProc2 {

// Add luma detail `amount` times. The first keeps the colours and changes brightness by up to 20 %, the second adds it
// to each channel of a black-and-white picture.
void Sharpen(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
             const FPixmapTemplate<FPixelClass16SMono>& layer, double amount);
void ApplySharpLBnW(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClass16SMono>& layer,
                    double amount);

// How far samples lie from the mean of the 3 x 3 around them, up to 35 %: as levels, or as a layer for a capture's ISO.
void SharpenBnW(const FPixmapTemplate<FPixelClassFlt32Mono>& source,
                const FPixmapTemplate<FPixelClassFlt32Mono>& detail);
void SharpenBnW(const FPixmapTemplate<FPixelClassFlt32Mono>& source, const FPixmapTemplate<FPixelClass16SMono>& layer,
                float amount, float iso);

}  // namespace FPixelProc2
