#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

enum RESIZE_METHODS : uint32_t { RESIZE_LINEAR = 0, RESIZE_CUBIC = 1, RESIZE_GAUSSIAN = 2 };

// Resamples a picture to the size of the target, pixel centres aligned, edges repeated.
//
// `taps` + 2 source pixels in each direction make one output pixel. With `antiAlias` a reduction widens the kernel and
// takes correspondingly more of them. The scratch memory holds the tables; where it is too small, FException is thrown
// and the target stays as it was. Columns and rows stay below 65500.
//
// Whole numbers are limited as follows, and rounded where the source holds whole numbers too, else cut off.
//
//     48SRGB, 16SMono                       -32767 to 32767
//     48RGB from 48RGB, 48RGB or 48SRGB from Flt32RGB    0 to 32767
//     16Mono; 48RGB in the form for rows    0 to 65535
//     8Mono                                 0 to 255, always cut off
//     Flt32RGB from Flt32RGB                0.0 to 32767.0
//     Flt32Mono from Flt32Mono or 16SMono   not at all
template <class Target, class Source>
void ResizeImage(FPixmapTemplate<Target>* target, const FPixmapTemplate<Source>* source, bool antiAlias,
                 RESIZE_METHODS method, unsigned int taps, void* scratch, uint64_t scratchSize);

// Only the rows `firstRow` to `lastRow` (inclusive) of an output of the given size; they go to the target's first rows.
// For 48SRGB, 48RGB, 16SMono and 16Mono.
template <class Pixel>
void ResizeImage(unsigned int outputCols, unsigned int outputRows, unsigned int firstRow, unsigned int lastRow,
                 FPixmapTemplate<Pixel>* target, const FPixmapTemplate<Pixel>* source, bool antiAlias,
                 RESIZE_METHODS method, unsigned int taps, void* scratch, uint64_t scratchSize);

// The scratch memory that either form needs for an output of this size.
uint64_t GetResizeScratchSize(FSize source, FSize output, bool antiAlias, unsigned int taps);
