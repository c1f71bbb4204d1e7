#pragma once

#include <filesystem>

#include "BuildSettings.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// The four blue samples under a chroma pixel don't see light alike; how much so depends on aperture and focus. The
// maker measures it for each camera and hands out files of gains. Without those of this camera, or with too little
// memory, the plane stays as it is.
void BchmissmatchCorrectionUsingBData(FPixmapTemplate<FPixelClassFlt32Mono>& blue, const FCamdata& data,
                                      MEM_INFO& memory, unsigned int defaultCameraId,
                                      const std::filesystem::path& folder = BDATA_FOLDER);

// Blue of each chroma pixel becomes the mean of its four samples in the blue plane.
void AverageBlueAfterGain(FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                          const FPixmapTemplate<FPixelClassFlt32Mono>& blue);
