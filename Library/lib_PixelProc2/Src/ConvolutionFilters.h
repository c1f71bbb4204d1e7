#pragma once

#include "Library/lib_ImageProc/Src/FPixmap.h"

// Filters with a square kernel of an odd number of taps on a side (else FExceptionPixelProc2), given row by row. Only
// pixels around which the whole kernel fits are written. The pictures have one size and don't overlap.
class FImageProcFilters {
public:
    // Divides by the sum of the kernel, unless that is 0.
    static void QelConvFilter(FPixmapTemplate<FPixelClassFlt32RGB>* target,
                              FPixmapTemplate<FPixelClassFlt32RGB> const* source, unsigned int size,
                              float const* kernel, unsigned int threads);
    // Leaves the weighted sum as it is.
    static void QelConvFilter(FPixmapTemplate<FPixelClassFlt32Mono>* target,
                              FPixmapTemplate<FPixelClassFlt32Mono> const* source, unsigned int size,
                              float const* kernel, unsigned int threads);
};
