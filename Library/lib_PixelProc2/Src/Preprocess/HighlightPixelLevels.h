#pragma once

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

// The older sensor (camera type 22) has highlight pixels: a grid of less sensitive ones.

// Where they lie in a chroma picture of this size. `firstCalibration`: version 3.0.0.0 of the calibration data, which
// tells it in another order.
FPixelProc2::SpecialPixInfo GetHighlightPixelGrid(const FCamdata& data, bool firstCalibration, int cols, int rows);

struct HighlightPixelCapture {
    bool lowRes = false;    // the blue plane has the size of the chroma picture
    bool gainBlue = false;  // the blue plane gets the gains of the lens, too
    float gain = 1;         // of the sensor, against ISO 100
    FColorFloat sensorGain = {1, 1, 1};
    float fstop = 8;
    unsigned int rawOffset = 0;
    FUnicodeStr whiteBalance;
    const char* curve = "";  // the calibration entry that tells their response
    FPixelProc2::SpecialPixInfo grid;
};

// Brings highlight pixels to the level of their neighbours: through the camera's curve, then by the gains of lens,
// colour shading and highlight pixels. In place. `samples` receives them as they are after the lens's gains, side by
// side, as many as it has room for.
void ApplyLUTColorShadingGaintoHLPs(FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                                    FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                                    FPixmapTemplate<FPixelClassFlt32RGB>& samples, const FCamdata& data,
                                    const HighlightPixelCapture& capture);
