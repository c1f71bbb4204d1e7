#pragma once

#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

// Stage 2 gives the picture its colours: bright spots turn grey before they clip in one channel only, the colour matrix
// is applied where there is more signal than noise, and stray chroma is pulled back to what surrounds it.
//
// `source` comes from stage 1, in the sensor's colours; `target` has its size and gets linear, white-balanced colours
// in the working space, scaled by the capture's ISO gain. They may be the same picture, and `source` may lie at the
// start of the scratch memory. That must hold more than one such picture, else FException is thrown and nothing is
// written. When the request is cancelled, `target` is unfinished.

void Zt7Stage2NoiseReduction(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                             const FPixmapTemplate<FPixelClassFlt32RGB>& source, const DevelopJob& job,
                             const Zt7Stage2ProcParams& params);
// For the quick display: never cancelled, and its small picture counts as not reduced.
void Zt7Stage2NoiseReductionQuickDis(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                     const FPixmapTemplate<FPixelClassFlt32RGB>& source, const DevelopJob& job,
                                     const Zt7Stage2ProcParams& params);
