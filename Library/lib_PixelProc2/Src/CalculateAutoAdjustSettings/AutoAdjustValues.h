#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Slider values that suit a picture. Callers limit them to -2 to 2 and round them.
struct AutoAdjustValues {
    double m_dExposure = 0;
    double m_dContrast = 0;
    double m_dHighlight = 0;
    double m_dShadow = 0;
    double m_dSaturation = 0;
    double m_dSharpness = 0;
    double m_dFillLight = 0;
};

// What composed pictures need besides: the levels for their output and the range of their tone table.
struct ComposedTones {
    double m_dBlackLevel = 0;
    double m_dWhiteLevel = 0;
    double m_dRange = 0;
};

namespace FPixelProc2 {

// `percentiles` are brightnesses that equal shares of the pixels don't exceed, the last one all of them.

// Brings the picture's brightness, its centre first, to a mid grey; or the brightness given, such as that of a picked
// point.
template <class Pixel>  // 48RGB, 48SRGB
AutoAdjustValues CalculateAutoAdjustValuesZt7(std::span<const int16_t> percentiles, const FPixmapTemplate<Pixel>& image,
                                              const FRect& area, std::optional<float> givenBrightness);

// For composed pictures; takes 80 percentiles. `mean` is the colour of the picture, or around a picked point.
AutoAdjustValues CalculateAutoAdjustValuesDRX(std::span<const int16_t> percentiles, const FColorFloat32& mean,
                                              ComposedTones& tones);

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
// From one reading, that of the point or else the mean. A flash leaves the exposure as it is. No stage needs it.
double CalculateAutoAdjustValues(const AutoAdjustParams& params, float yOffset, float xOffset, bool useEVTable);
// With the other sliders and the tones, from 80 percentiles of a picture of 12 bits. No stage needs it.
AutoAdjustValues CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPicture& picture,
                                           bool useEVTable, std::span<const int16_t> percentiles, ComposedTones& tones);

}  // namespace FPixelProc2
