#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FRect.h"

// Outputs larger than the sensor: the finished linear picture is enlarged and sharpened, some rows at a time.

struct EnlargedRows {
    FPixmapTemplate<FPixelClass48RGB> image;
    FPixmapTemplate<FPixelClass16SMono> retinex;
};

struct EnlargementOptions {
    bool grain = false;          // the picture's third channel holds film grain, which keeps its size
    bool strongSharpen = false;  // for pictures of half size
};

// Answers `rows` rows of a picture of `size`, from `firstRow` on; they lie in the scratch memory, which throws when it
// is too small. Rows of several calls join without a seam.
EnlargedRows OriginalPellionUpsampling(const FPixmapTemplate<FPixelClass48RGB>& image,
                                       const FPixmapTemplate<FPixelClass16SMono>& retinex, const FSize& size,
                                       int firstRow, int rows, const EnlargementOptions& options, Scratch& scratch);

// Another way, which no stage takes: by super-resolution from finished values, 0 to the output's white, straight into
// the rows of a 24RGB, 32ARGB or 48RGB output. Others stay as they are.
void CustomOutputProcess(const FPixmapTemplate<FPixelClass48RGB>& image, const FSize& size, int firstRow,
                         const EnlargementOptions& options, Scratch& scratch, const FPixmap& output);
