#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Filters with a square kernel of an odd number of taps on a side (else FExceptionPixelProc2), given row by row. Only
// pixels around which the whole kernel fits are written. The pictures have one size and don't overlap.
class FImageProcFilters {
public:
    // Divides by the sum of the kernel, unless that is 0.
    static void QelConvFilter(FPixmapTemplate<FPixelClassFlt32RGB>* target,
                              const FPixmapTemplate<FPixelClassFlt32RGB>* source, unsigned int size,
                              const float* kernel, unsigned int threads);
    // Leaves the weighted sum as it is.
    static void QelConvFilter(FPixmapTemplate<FPixelClassFlt32Mono>* target,
                              const FPixmapTemplate<FPixelClassFlt32Mono>* source, unsigned int size,
                              const float* kernel, unsigned int threads);
};
