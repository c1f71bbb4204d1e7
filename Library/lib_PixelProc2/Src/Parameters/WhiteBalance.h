#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/CameraData/ColorTempTableInfo.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

class FCamdata;

// White-balance settings go by their names in the calibration data: "Auto", "Sunlight", "ColorTemp" and so on.

// The setting that the camera was at.
FUnicodeStr GetWBShootingFromCamfile(const FCamdata& data);

// The setting to develop with: "Monochrome" has the colours of "Auto", and where the calibration data has no gains for
// "Daylight" or "Sunlight", the other one of the two stands in.
FUnicodeStr GetWBDevelopedFromCamfile(const FUnicodeStr& setting, const FCamdata& data);

// "Sunlight" for "Daylight" and the other way round; any other setting as it is.
FUnicodeStr GetWBSynonym(const FUnicodeStr& setting);

struct WhiteBalance {
    FColorFloat m_cfGains;
    FColorMatrix m_mtxColorCorrection;
};
// For light of a colour temperature. Without such tables in the calibration data the matrix is all zeros.
WhiteBalance CalculateWBGainCCMatrixFromColorTemperature(double kelvin, const FCamdata& data);

// The row for a temperature; beyond the table its first or last one. Rows ascend; there is at least one.
FPixelProc2::ColorTempTableInfo InterpolateColorTempTable(std::span<const FPixelProc2::ColorTempTableInfo> rows,
                                                          float kelvin);

// For other callers: no sensitivity can be told from a colour, so this is always 0.
inline double CalculateEstimatedISO(const FCamdata&, const FColorFloat&) { return 0; }

// Takes the colour matrix to the look of a colour mode ("Portrait"), and answers what to add to the contrast for it.
double GetColorModeContrastCompensation(FColorMatrix& matrix, const FUnicodeStr& colorMode, const FCamdata& data);
