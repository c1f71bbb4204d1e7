#pragma once

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

// Takes the colour noise out of a preprocessed picture: in two passes, at full size for fine noise and at half size for
// coarse noise; a reduced picture gets one. `out` and `in` have one size; `in` is only read. When the request is
// cancelled, `out` is left half done. With too little scratch memory FExceptionLentMemory is thrown, and nothing is
// written.
void Zt7Stage1NoiseReduction(const FPixmapTemplate<FPixelClassFlt32RGB>& out,
                             const FPixmapTemplate<FPixelClassFlt32RGB>& in, const DevelopJob& job,
                             const Zt7Stage1ProcParams& params);

// The same for a black-and-white picture, in one pass that keeps more of the detail.
void Zt7Stage1NoiseReductionMono(const FPixmapTemplate<FPixelClassFlt32RGB>& out,
                                 const FPixmapTemplate<FPixelClassFlt32RGB>& in, const DevelopJob& job,
                                 const Zt7Stage1ProcParams& params);

// A quick form for a first look. With too little scratch memory it only copies the picture.
void Zt7Stage1NoiseReductionQuickDis(const FPixmapTemplate<FPixelClassFlt32RGB>& out,
                                     const FPixmapTemplate<FPixelClassFlt32RGB>& in, const DevelopJob& job,
                                     const Zt7Stage1ProcParams& params);
// What that does to the noise of a single exposure, in place. Takes 4 bytes of memory for each pixel.
void ReduceNoiseQuickly(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, MEM_INFO& memory);
