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

// What a composed picture needs besides, for its output levels and its tone table.
struct ComposedTones {
    double m_dBlackLevel = 0;
    double m_dWhiteLevel = 0;
    double m_dRange = 0;
};

namespace FPixelProc2 {

// `percentiles` are those of the channels' mean, in equal steps up to 100 %.

// The brightness to bring to a mid grey is that of the area, its centre most, or `givenBrightness`.
template <class Pixel>  // 48RGB, 48SRGB
AutoAdjustValues CalculateAutoAdjustValuesZt7(std::span<const int16_t> percentiles, const FPixmapTemplate<Pixel>& image,
                                              const FRect& area, std::optional<float> givenBrightness);

// For composed pictures; `percentiles` are 80. `mean` is that of the picture or around a picked point.
AutoAdjustValues CalculateAutoAdjustValuesDRX(std::span<const int16_t> percentiles, const FColorFloat32& mean,
                                              ComposedTones& tones);

// The exposure alone, from what the camera metered.
struct MeteredPoint {
    float m_fYOffset = -1;  // fractions of the frame; outside 0 to 1 there is no point
    float m_fXOffset = -1;
    float m_fMean = 0;  // brightness around it, 0 to 1
};
double CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPoint& point, float imageMean,
                                 bool useEVTable, bool flashCheck);

}  // namespace FPixelProc2
