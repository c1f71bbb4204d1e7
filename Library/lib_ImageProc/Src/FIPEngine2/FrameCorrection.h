#pragma once

#include "Library/lib_ImageProc/Src/FIPERequest.h"

// A frame of the sensor with black at 0, and the maps that are made of it.
struct SensorFrame {
    FPixmapTemplate<FPixelClassFlt32RGB>& m_Chroma;
    FPixmapTemplate<FPixelClassFlt32Mono>& m_Blue;
    FPixmapTemplate<FPixelClass8Mono>& m_SatMap;
    FPixmapTemplate<FPixelClass8Mono>& m_GhostMap;  // the DRE map of sensors without highlight pixels
};

// Takes out of both pictures, in place, what the sensor does wrong: uneven samples, highlight pixels, phase-detect
// pixels, defects, specks and clipped lights. False when the request was cancelled on the way.
bool CorrectFrame(FIPERequest& request, const SensorFrame& frame);

// The level of black in the raw frame.
unsigned int GetRawOffset(const FIPERequest& request);
