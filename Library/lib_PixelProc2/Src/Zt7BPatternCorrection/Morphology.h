#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Masks that grow, shrink and lose specks. A pixel is set when it is above 0; results are 1 or 0. Both maps of a call
// have the same size. Pixels so near the border that the element reaches beyond it are not written.

// The pixels around its middle that an element takes in: `width` x `height` numbers, row by row, those above 0. Of even
// sizes the last row or column counts for nothing.
struct StructuringElement {
    std::span<const int> members;
    int width, height;
};

// Clears pixels without any neighbour.
template <class Pixel>  // 8Mono, Flt32Mono, here and below
void ImageClean(FPixmapTemplate<Pixel>& map);

// Sets what any member touches.
template <class Pixel>
void ImageDilate(const FPixmapTemplate<Pixel>& source, FPixmapTemplate<Pixel>& target,
                 const StructuringElement& element);
// Keeps set pixels whose members are all set.
template <class Pixel>
void ImageErode(const FPixmapTemplate<Pixel>& source, FPixmapTemplate<Pixel>& target,
                const StructuringElement& element);
// Fills gaps: first one, then the other. The result is in `second`; `first` keeps the dilation.
template <class Pixel>
void ImageClose(FPixmapTemplate<Pixel>& first, FPixmapTemplate<Pixel>& second, const StructuringElement& element);

// The same for a pixel and its four direct neighbours.
void ImageDilate3x3Cross(const FPixmapTemplate<FPixelClass8Mono>& source, FPixmapTemplate<FPixelClass8Mono>& target);
void ImageErode3x3Cross(const FPixmapTemplate<FPixelClass8Mono>& source, FPixmapTemplate<FPixelClass8Mono>& target);
void ImageClose3x3Cross(FPixmapTemplate<FPixelClass8Mono>& first, FPixmapTemplate<FPixelClass8Mono>& second);
