#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/RequestSettings.h"
#include "Library/lib_PixelProc2/Src/Parameters/WorkGeometry.h"

class FCamdata;
class FIPManagerRequest;

// Works out which part of the sensor a request develops. Throws StageFailure when its areas cannot be developed.
WorkGeometry GeometryOf(const FIPManagerRequest& request, const RequestSettings& settings, const FCamdata& calibration);

// The frame that shows `active` at the output's size, which is told as the sensor lies: its whole and its active part.
void CalcReducedRects(const FRect& whole, const FRect& active, FSize output, FRect& reducedWhole, FRect& reducedActive);
