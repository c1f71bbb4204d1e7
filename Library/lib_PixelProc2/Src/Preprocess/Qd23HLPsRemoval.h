#pragma once

#include <atomic>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

struct HighlightPixelFrame {
    float gain = 1;             // of the sensor, against ISO 100
    bool lowRes = false;        // there is no finer blue plane
    bool noSaturation = false;  // saturated pixels are not told apart
    uint16_t composed = 0;      // the frame's number, from 1, when several are composed; else 0
    FPixelProc2::ColorNoiseModel chromaNoise;
    FPixelProc2::NoiseModel blueNoise;
};

// Takes the older sensor's highlight pixels out of the picture, with the ghosts that they leave. The maps have the size
// of the chroma picture. `ghostMap` tells where ghosts were; of composed frames it gathers them. `saturated` becomes 1
// at saturated highlight pixels and 0 elsewhere. Takes up to 17 bytes of memory for each chroma pixel.
void Qd23HLPsRemoval(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                     FPixmapTemplate<FPixelClass8Mono>& ghostMap, FPixmapTemplate<FPixelClass8Mono>& saturated,
                     const HighlightPixelFrame& frame, MEM_INFO& memory, const std::atomic<bool>* cancel);
