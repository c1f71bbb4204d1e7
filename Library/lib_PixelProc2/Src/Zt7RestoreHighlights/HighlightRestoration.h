#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// What the restoration knows of the capture.
struct stNewhighlightData {
    FColorFloat32 wbGain;  // automatic white balance; a channel without a usable gain makes all of them 1
    FColorMatrix colorMatrix;
    float isoGain = 1;                         // of the sensor, against ISO 100
    FColorFloat32 digitalISOGain = {1, 1, 1};  // 1 for a frame of a composition
    FRect activeArea;                          // what the sensor sees, in pixels of the picture
    bool correctsBlooming = true;              // else highlight pixels are used, where there are any
    FPixmapTemplate<FPixelClassFlt32RGB>* highlightPixels = nullptr;  // used up
    FPixelProc2::SpecialPixInfo highlightPixelGrid;
    float fstop = 8;
};

// Takes bright bluish lights through the inverse of the colour matrix. Those with more than `blue` count, and with a
// mean of all channels above `lower`: from there on it grows over `range`.
struct Neutralization {
    FColorMatrix colorMatrix;
    float lower = 0, range = 1, blue = 0;
    float strength = 1;  // 0: not at all
};
// That, and then takes the white balance off. The two pictures may be the same.
void NewNeutralizationKESTA_Pre(FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                const FPixmapTemplate<FPixelClassFlt32RGB>& source, const Neutralization& settings,
                                const FColorFloat32& wbGain = FColorFloat32(1));

// Mends lights in which the sensor clips, in place: levels stop at its limit, what has no colour left becomes grey, and
// pixels beside it lose the false colour that spills over (blooming), or clipped pixels are rebuilt from highlight
// pixels.
//
// Both maps have the picture's size. `saturationMap` gets 255 at and beside clipped green, 64 for each clipped corner
// else, 0 in the two outermost rows and columns. In `dreMap` (or null) bits 0 to 2 tell that red, green or blue was
// estimated; that happens only where a digital ISO gain above 1 leaves room above the sensor's limit.
//
// Takes 2 bytes of memory for each pixel, 14 with highlight pixels.
void Zt7KestaHighlightRestoration2(FPixmapTemplate<FPixelClassFlt32RGB>& image, const stNewhighlightData& capture,
                                   const FCamdata& data, const SensorProfile& profile,
                                   FPixmapTemplate<FPixelClass8Mono>& saturationMap,
                                   FPixmapTemplate<FPixelClass8Mono>* dreMap, MEM_INFO& memory);
