#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"

namespace FPixelProc2 {

// The exposure alone, from what the camera metered. A point is told in fractions of the frame; outside 0 to 1 there is
// none. Means are parts of white; without one of the point, only what was metered there counts.
struct MeteredPicture {
    float m_fYOffset = -1;
    float m_fXOffset = -1;
    float m_fImageMean = 0;
    std::optional<float> m_fPointMean = {};
    bool m_bFlashCheck = false;  // dim light alone tells a flash
};
double CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPicture& picture, bool useEVTable);
// From one reading, that of the point or else the mean. A flash leaves the exposure as it is.
double CalculateAutoAdjustValues(const AutoAdjustParams& params, float yOffset, float xOffset, bool useEVTable);
// With the other sliders and the tones, from 80 percentiles of a picture of 12 bits.
AutoAdjustValues CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPicture& picture,
                                           bool useEVTable, std::span<const int16_t> percentiles, ComposedTones& tones);

}  // namespace FPixelProc2
