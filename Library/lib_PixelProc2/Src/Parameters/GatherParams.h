#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/NoiseParams.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "interface/EngineInterface.h"

// What every stage starts from, out of the calibration data and the adjustment record. `wbSetting` is the name of the
// white balance, `camfileVersion` the version code of the calibration data, 0 to 3. Throws FException when the
// calibration data has no white balances at all.
FPixelProc2::ProcessingParams GatherParams(const FCamdata& data, const tagAdjustmentParameters& record,
                                           const NoiseAmounts& amounts, const FUnicodeStr& wbSetting,
                                           int camfileVersion, bool blackAndWhite, const SensorProfile& profile);

// The correction of white balance "Fluorescent" for an F-number.
FColorFloat FluorescentColorBaranceAdjustment(const FCamdata& data, float fNumber, const SensorProfile& profile);
