#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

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

}  // namespace FPixelProc2
