#pragma once

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageParams.h"

// Measure a small developed picture for the automatic adjustment: one of a single frame, and one composed of several.
AutoAdjustValues SetUpAutoAdjustParamsSingleshot(const FPixmapTemplate<FPixelClass48RGB>& image,
                                                 const Zt7StageAutoProcParams& params);
AutoAdjustValues SetUpAutoAdjustParamsCompose(const FPixmapTemplate<FPixelClass48RGB>& image,
                                              const Zt7StageAutoProcParams& params, ComposedTones& tones);
