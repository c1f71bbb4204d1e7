/*
 * Works out the tone curve and slider sensitivities for a colour mode. Colour pictures take their
 * curve from constants chosen by the mode; black-and-white ones take it from a table in the
 * calibration data, or from one constant curve where there is no usable table. The sensitivities
 * come from the calibration data either way. Defaults are set first and then overwritten, so the
 * order of the steps counts.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ToneParams.h"

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::ToneParams;

namespace {

struct Curve {
    double start, end, steepness, breakAt, steepness2;
};

void SetCurve(ToneParams& tone, const Curve& curve) {
    tone.m_fTCFStart = curve.start;
    tone.m_fTCFEnd = curve.end;
    tone.m_fTCFSteepness = curve.steepness;
    tone.m_fTCBreak = curve.breakAt;
    tone.m_fTCFSteepness2 = curve.steepness2;
}

// Modes without a case of their own, such as 1 or 7, share the default curve.
Curve ColorCurve(uint32_t colorMode) {
    switch (colorMode) {
        case 3:
            return {-1.19, 2.85, 3.0, 0.078, 1.55};
        case 4:
            return {-1.2, 2.85, 3.55, 0.07, 1.6};
        case 5:
            return {-1.19, 2.85, 2.8, 0.08, 1.56};
        case 6:
            return {-1.05, 2.65, 3.1, 0.03, 1.97};
        case 12:
            return {-1.2, 2.85, 3.5, 0.07, 1.9};
        default:
            return {-1.17, 2.85, 3.0, 0.1, 1.4};
    }
}

// Monochrome output has the curve of the calibration data: dark levels from single entries, the rest from the colour
// mode's row of a table.
void SetCalibratedCurve(ToneParams& tone, const FCamdata& data, uint32_t colorMode) {
    // The fallbacks pass this test too, as -1 is below 1.15. Where start is not below end, the
    // dark levels stay as the caller set them, but the table is still tried.
    const bool calibrated = GetFloatFromCamfile("TCFStart", data, -1.0f) < GetFloatFromCamfile("TCFEnd", data, 1.15f);
    if (calibrated) {
        tone.m_fTCDarkMin = GetFloatFromCamfile("TCDarkMin", data, 0);
        tone.m_fTCDarkMax = GetFloatFromCamfile("TCDarkMax", data, 0.01f);
    }
    const FCamMatrix* table = data.FindMatrix("TCColorModeSettings", FCamMatrix::FLOAT32, 2, nullptr);
    const uint32_t rows = table ? table->GetDimSize(0) : 0;
    if (rows > 0) {
        // The indexing below steps by a fixed 7 floats, so the second dimension has to be 7.
        const unsigned int uiNumSettings = table->GetDimSize(1);
        F_ASSERT("Library/lib_PixelProc2/Src/Parameters/ToneParams", uiNumSettings == 7);
        constexpr float kNotInUse = 8;  // begins the last row of a table to be passed over
        const float* values = table->GetDataFLOAT32();
        // One number rejects the whole table: with 3 rows it is values[14].
        if (values[(rows - 1) * 7] != kNotInUse) {
            // A mode past the end reads the first row: of 5 rows, mode 3 starts at values[21] and
            // mode 12 at values[0]. The curve skips row[4], so the break comes from row[5].
            const float* row = values + (colorMode < rows ? colorMode : 0) * 7;
            tone.m_fTCScale = row[0];
            SetCurve(tone, {row[1], row[2], row[3], row[5], row[6]});
            return;
        }
    }
    SetCurve(tone, {-1.17, 1.55, 3.0, 0.1, 1.85});
}

}  // namespace

ToneParams SetUpToneParamsZt6(const FCamdata& data, uint32_t colorMode, bool blackAndWhite) {
    ToneParams tone;
    // These defaults have to come before SetCalibratedCurve; set after it, they would wipe out
    // calibrated values.
    tone.m_fTCDarkMax = 0.01;
    tone.m_fTCScale = 1;
    if (blackAndWhite) {
        SetCalibratedCurve(tone, data, colorMode);
    } else {
        SetCurve(tone, ColorCurve(colorMode));
    }
    tone.m_fTCGamma = blackAndWhite ? 2.4 : 2.2222222222222223;
    // Needs the gamma set just above: the result is about 0.417 for black and white and 0.45 for
    // colour.
    tone.m_fDecodeGamma = 1 / tone.m_fTCGamma;
    tone.m_fSliderContrastSensitivity = GetFloatFromCamfile("SliderContrastSensitivity", data, 2);
    tone.m_fSliderShadowsSensitivity = GetFloatFromCamfile("SliderShadowsSensitivity", data, 8);
    tone.m_fSliderHighlightsSensitivity = GetFloatFromCamfile("SliderHighlightsSensitivity", data, 8);

    FDebugPrintf("SetUpToneParamsZt6:\n");
    FDebugPrintf("  m_fTCScale = %g\n", tone.m_fTCScale);
    FDebugPrintf("  m_fTCFStart = %g\n", tone.m_fTCFStart);
    FDebugPrintf("  m_fTCFEnd = %g\n", tone.m_fTCFEnd);
    FDebugPrintf("  m_fTCFSteepness = %g\n", tone.m_fTCFSteepness);
    FDebugPrintf("  m_fTCGamma = %g\n", tone.m_fTCGamma);
    FDebugPrintf("  m_fTCBreak = %g\n", tone.m_fTCBreak);
    FDebugPrintf("  m_fTCFSteepness2 = %g\n", tone.m_fTCFSteepness2);
    FDebugPrintf("  m_fTCDarkMin = %g\n", tone.m_fTCDarkMin);
    FDebugPrintf("  m_fTCDarkMax = %g\n", tone.m_fTCDarkMax);
    FDebugPrintf("  m_fSliderContrastSensitivity = %g\n", tone.m_fSliderContrastSensitivity);
    FDebugPrintf("  m_fSliderShadowsSensitivity = %g\n", tone.m_fSliderShadowsSensitivity);
    FDebugPrintf("  m_fSliderHighlightsSensitivity = %g\n", tone.m_fSliderHighlightsSensitivity);
    return tone;
}
