#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The first step of every develop: raw samples become the two pictures that everything works on, with black at 0 and
// the levels of sensor ISO 100.
//
// The chroma picture has the size of the raw frame; its blue is the mean of each pixel's blue samples. The blue plane
// holds them one by one: 2 x 2 for each pixel of an FPixelClass32RGBBBB frame, one for each of an FPixelClassFlt32RGB
// one.

// A blue sample this far above black is full, before gains.
inline constexpr double kBlueSaturation = 14300;

struct RawScaling {
    unsigned int offset = 0;  // black level
    float gain = 1;
    FColorFloat digitalISOGain = {1, 1, 1};
    bool limitsAllRawSamples = false;  // as in SensorProfile
};

template <class Raw>
void removeOffset(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                  FPixmapTemplate<FPixelClassFlt32Mono>& blue, const RawScaling& scaling);

// The same after each column of the sensor got its own gain. Without such gains in the calibration data it is the same.
template <class Raw>
void applyCGCAndRemoveOffset(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                             FPixmapTemplate<FPixelClassFlt32Mono>& blue, const FCamdata& data,
                             const RawScaling& scaling);
