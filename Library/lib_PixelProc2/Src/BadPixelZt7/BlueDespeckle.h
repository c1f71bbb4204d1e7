#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"
#include "interface/EngineInterface.h"

struct PresentFrames;

namespace FPixelProc2 {

// Pulls pixels of a blue plane back to the range of their neighbours when they leave it by more than `threshold` times
// the noise.

// In an area given in chroma pixels, its last row and column included; In dark places
// specks of two or three pixels go too.
void DespeckleBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const NoiseModel& noise, float threshold,
                      const FRect& area, EImageSize imageSize);

// In the whole plane. `gains` are what its pixels were divided by since the noise model held.
void DespeckleBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const NoiseModel& noise, float threshold,
                      const FPixmapTemplate<FPixelClassFlt32Mono>* gains = nullptr);

// In the whole plane of a composition of these frames.
void DespeckleBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const NoiseModelOf<double>& noise, float threshold,
                      const PresentFrames& frames);

}  // namespace FPixelProc2
