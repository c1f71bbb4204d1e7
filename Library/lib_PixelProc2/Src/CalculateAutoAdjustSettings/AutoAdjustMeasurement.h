#pragma once

#include <optional>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

struct DevelopJob;

// A finished picture is measured in a copy that is so much smaller: how much of the sensor one of its pixels shows does
// not depend on the size of the picture. Only a zoom is measured as it is.
int GetMeasuringDivisor(const DevelopJob& job);

// Around a picked point, so many pixels of that copy count to each side.
constexpr int kReachAroundPoint = 5;

struct Zt7StageAutoProcParams {
    FUnicodeStr m_usColorMode;
    bool m_bBnW = false;
    bool m_bComposed = false;  // composed of several frames
    FRect m_rcAnalysis;
    std::optional<PictureOffset> m_Point;  // in the analysed area: what should become a mid grey
    int m_iReach = kReachAroundPoint;
};

// Measures a small developed picture, whose tones are not yet made, for the automatic adjustment. Of a composed one the
// values belong to the `tones` that they were measured with; others leave those as they are.
AutoAdjustValues SetUpAutoAdjustParams(const FPixmapTemplate<FPixelClass48RGB>& image,
                                       const Zt7StageAutoProcParams& params, ComposedTones& tones);
