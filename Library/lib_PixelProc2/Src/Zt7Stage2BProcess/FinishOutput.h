#pragma once

#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"

// The last pass over the output: restores its colours, gives them the blue plane's brightness, and takes the detail out
// that the sharpening will want.
struct FinishOutput {
    const FPixmapTemplate<FPixelClass48RGB>& output;  // comes with the guide, or with finished colours
    const FPixmapTemplate<FPixelClass16SMono>& sharpL;
    // The clean plane; with finished colours the luma residual. It can be read up to 16 samples behind its end.
    const FPixmapTemplate<FPixelClassFlt32Mono>& blue;
    const FPixmapTemplate<FPixelClass8Mono>* saturation;  // null when nothing is saturated

    const RestorationInput* restoration;  // null for finished colours
    const SharpL& detail;
    float strength;  // of the residual, 1 is as measured
    float highlightBlend;

    void Run() const;
};
