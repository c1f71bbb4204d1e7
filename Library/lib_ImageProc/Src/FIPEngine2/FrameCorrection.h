#pragma once

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"

// A frame of the sensor with black at 0, and the maps that are made of it.
struct SensorFrame {
    FPixmapTemplate<FPixelClassFlt32RGB>& m_Chroma;
    FPixmapTemplate<FPixelClassFlt32Mono>& m_Blue;
    FPixmapTemplate<FPixelClass8Mono>& m_SatMap;
    FPixmapTemplate<FPixelClass8Mono>& m_GhostMap;  // the DRE map of sensors without highlight pixels
};

// Turns raw samples into both pictures. `raw` is as the requests have it.
void RemoveOffset(const DevelopJob& job, unsigned char* raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                  FPixmapTemplate<FPixelClassFlt32Mono>& blue);

// In which a frame of a series differs from one that is a picture of its own.
struct FrameOptions {
    const char* m_pStage;       // for the log
    uint16_t m_usComposed = 0;  // its number in the series, from 1
    FPixelProc2::ColorNoiseModel m_ChromaNoise = FPixelProc2::kChromaNoise;
    FPixelProc2::NoiseModel m_BlueNoise = FPixelProc2::kBluePlaneNoise;
};

// Takes out of both pictures, in place, what the sensor does wrong: uneven samples, highlight pixels, phase-detect
// pixels, defects, specks and clipped lights. False when the request was cancelled on the way.
bool CorrectFrame(FIPERequest& request, const SensorFrame& frame, const FrameOptions& options);

// For low resolution: both pictures have one size, and only the colours were corrected.
void CopyBlue(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32Mono>& blue);
