#pragma once

#include <cstdint>

class FCamdata;

namespace FPixelProc2 {

// The shape of the tone curve: a logistic with a break.
struct ToneParams {
    double m_fTCFStart = 0;       // logistic argument at input 0
    double m_fTCFEnd = 0;         // and at the saturation point
    double m_fTCFSteepness = 0;   // below the break
    double m_fTCFSteepness2 = 0;  // above it
    double m_fTCBreak = 0;        // fraction of the saturation point; 1 or more: no break
    double m_fTCGamma = 0;        // the input is raised to 1 / gamma first
    double m_fTCDarkMin = 0;
    double m_fTCDarkMax = 0;
    double m_fTCScale = 0;  // top of the table, in output maxima
    double m_fSliderContrastSensitivity = 0;
    double m_fSliderShadowsSensitivity = 0;
    double m_fSliderHighlightsSensitivity = 0;
    double m_fHighlightAmount = 0;  // reshaping of monochrome output
    double m_fShadowAmount = 0;
    double m_fReserved = 0;
    double m_fDecodeGamma = 0;
    double m_fDecodeOffset = 0;
};

}  // namespace FPixelProc2

// The curve of a colour mode (its number in the adjustment record) and the reach of its sliders.
FPixelProc2::ToneParams SetUpToneParamsZt6(const FCamdata& data, uint32_t colorMode, bool blackAndWhite);
