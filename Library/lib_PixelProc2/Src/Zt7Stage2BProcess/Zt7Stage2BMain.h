#pragma once

#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

// Stage 2B joins the colours to the fine detail of the blue plane, which has twice their resolution: it cleans the
// plane of noise, enlarges the colours along its edges, and gives every pixel the plane's brightness. For previews
// plane and colours have one size.

struct Stage2BImages {
    const FPixmapTemplate<FPixelClass48RGB>& output;    // linear colours, 0 to 65535
    const FPixmapTemplate<FPixelClass16SMono>& sharpL;  // luma detail for the sharpening, times 4
    // Only read. The next two may lie inside the output's pixels, which are written after them.
    const FPixmapTemplate<FPixelClassFlt32RGB>& preprocessed;
    const FPixmapTemplate<FPixelClassFlt32RGB>& stage1;
    const FPixmapTemplate<FPixelClassFlt32RGB>& stage2;
    const FPixmapTemplate<FPixelClassFlt32Mono>& blue;
};

// Throws std::bad_alloc, with nothing written, when the scratch memory is short: 10 bytes a pixel of the blue plane and
// tables for resampling. When the request is cancelled, the output is unfinished.
void Zt7Stage2BMain(const Stage2BImages& images, const DevelopJob& job, const Zt7Stage2BProcParams& params);

// For the quick display: only converts the colours.
void Zt7Stage2BMainQuickDis(const FPixmapTemplate<FPixelClass48RGB>& output,
                            const FPixmapTemplate<FPixelClassFlt32RGB>& source, const DevelopJob& job);
