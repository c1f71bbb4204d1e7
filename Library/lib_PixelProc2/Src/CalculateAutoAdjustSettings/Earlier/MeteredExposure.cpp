/*
 * Turns the light that the camera metered into a proposed exposure in stops. A reading, from the
 * block under a chosen point or else the mean, becomes an exposure value, which is compared with
 * that of the capture; the exposure is the negative base-2 logarithm of the resulting brightness.
 * When a flash is suspected, the picture's own mean takes the place of the comparison, or the
 * exposure is 0 where no picture is given. The variant with percentiles starts from the same
 * exposure and adds the other sliders and the tones.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Earlier/MeteredExposure.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

// The camera meters in blocks that it counts from the middle outwards.
static constexpr int kMeteredBlocks[7][11] = {
    {61, 62, 63, 64, 65, 66, 67, 68, 69, 70, 71}, {60, 49, 48, 17, 18, 19, 20, 21, 30, 31, 72},
    {59, 50, 47, 16, 5, 6, 7, 22, 29, 32, 73},    {58, 51, 46, 15, 4, 1, 8, 23, 28, 33, 74},
    {57, 52, 45, 14, 3, 2, 9, 24, 27, 34, 75},    {56, 53, 44, 13, 12, 11, 10, 25, 26, 35, 76},
    {55, 54, 43, 42, 41, 40, 39, 38, 37, 36, 77}};

// Eight steps of a reading make one stop. Without the table 48 gives 5 and 64 gives 7. With it the
// reading is first cut to a whole number: 64 gives 0, and 65 gives 0.125, which is rounded to
// 0.13.
static double ExposureValueOf(double reading, bool useEVTable) {
    if (!useEVTable) return (reading - 48) * 0.125 + 5;
    const double value = (static_cast<int>(Limit(reading, 0.0, 255.0)) - 64) / 8.0;
    return Limit(std::round(value * 100) / 100, -6.0, 22.0);
}

namespace {

// Of the block at a point, or the mean where there is none.
struct MeteredLight {
    int iOverrideBlock = -1;
    double reading;

    MeteredLight(const AutoAdjustParams& params, float fYOffset, float fXOffset) : reading(params.m_dAESensorMean) {
        auto inside = [](float offset) { return offset >= 0 && offset <= 1; };
        // An offset of exactly 1 would lead to row 7 or column 11, so it is held at the last one.
        // The point 0.5, 0.5 falls in row 3, column 5, which is block 1 and so index 0 of the
        // readings.
        if (inside(fYOffset) && inside(fXOffset))
            iOverrideBlock = kMeteredBlocks[std::min(static_cast<int>(7 * fYOffset), 6)]
                                           [std::min(static_cast<int>(11 * fXOffset), 10)] -
                             1;
        FDebugPrintf("CalcAuto: fYOffset = %g, fXOffset = %g, iOverrideBlock = %d\n", fYOffset, fXOffset,
                     iOverrideBlock);
        if (iOverrideBlock < 0) return;
        reading = params.m_sAESensorAmbient[iOverrideBlock];
        FDebugPrintf("CalcAuto: AESensorAmbient[iOverrideBlock] = %d\n", params.m_sAESensorAmbient[iOverrideBlock]);
    }
};

bool IsFlash(const AutoAdjustParams& params, double ambient) {
    return ambient < params.m_dEstimatedISOFlashAmbient && params.m_dCaptureEV - ambient > params.m_dEstimatedISODiffEV;
}

// The picture's brightness in parts of the sensor's white, with as much of the wanted compensation as it may have.
double BrightnessOf(const AutoAdjustParams& params, double metered, double sign, bool useEVTable) {
    const double wanted = params.m_dExpEstimate + params.m_dExpNet, capture = params.m_dCaptureEV;
    double compensation = wanted;
    // A limit works on its own side of zero. With a maximum of 2, a wanted 3 becomes 2; without
    // the table, and with metered equal to capture, the brightness is then 2^-1 and the exposure
    // supplies the missing stop as +1.
    if (wanted > std::max(0.0, params.m_dEVCompMax)) compensation = params.m_dEVCompMax;
    if (wanted < std::min(0.0, params.m_dEVCompMin)) compensation = params.m_dEVCompMin;
    return useEVTable ? std::exp2(compensation) * metered / (capture + compensation)
                      : std::exp2(compensation - wanted + sign * (metered - capture));
}

}  // namespace

double FPixelProc2::CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPicture& picture,
                                              bool useEVTable) {
    const MeteredLight light(params, picture.m_fYOffset, picture.m_fXOffset);
    const double metered = ExposureValueOf(light.reading, useEVTable),
                 ambient = ExposureValueOf(params.m_dAESensorMean, useEVTable);
    const double sign = params.m_dCaptureEV < 0 ? -1 : 1;
    const bool flash = (ambient < 10 && picture.m_bFlashCheck) || IsFlash(params, ambient);
    // A brightness of 0 would have an infinite logarithm.
    if (flash && picture.m_fImageMean == 0) {
        FDebugPrintf("CalcAuto: No Expo Adjust calculated Image average either zero or NAN\n");
        return 0;
    }
    double brightness;
    if (flash) {
        // With point and mean metered alike, a picture mean of 0.18 gives brightness 1 and
        // exposure 0, a mean of 0.36 gives exposure -1.
        brightness = std::exp2(sign * (metered - ambient)) * picture.m_fImageMean / 0.18;
        FDebugPrintf("CalcAuto: Possible External Flash - defaulting pixelSat to AutoAdjThresh\n");
    } else {
        brightness = BrightnessOf(params, metered, sign, useEVTable);
    }
    // The floor of 0.01 keeps a nearly black picture from blowing up the quotient.
    if (light.iOverrideBlock >= 0 && picture.m_fPointMean)
        brightness *= *picture.m_fPointMean / std::max(0.01f, picture.m_fImageMean);
    return -std::log2(brightness);
}

// Here the chosen reading itself decides about the flash, not the mean of the sensor.
double FPixelProc2::CalculateAutoAdjustValues(const AutoAdjustParams& params, float yOffset, float xOffset,
                                              bool useEVTable) {
    const double metered = ExposureValueOf(MeteredLight(params, yOffset, xOffset).reading, useEVTable);
    return IsFlash(params, metered) ? 0 : -std::log2(BrightnessOf(params, metered, 1, useEVTable));
}

AutoAdjustValues FPixelProc2::CalculateAutoAdjustValues(const AutoAdjustParams& params, const MeteredPicture& picture,
                                                        bool useEVTable, std::span<const int16_t> percentiles,
                                                        ComposedTones& tones) {
    AutoAdjustValues values;
    values.m_dExposure = CalculateAutoAdjustValues(params, picture, useEVTable);
    tones.m_dBlackLevel = 0;
    // `part` divides by this level, so it has to be set before the first call.
    tones.m_dWhiteLevel = 4095;
    // Index 79 is read below, so 80 entries are needed. Raising them to at least 1 keeps the
    // logarithms finite.
    auto part = [&](size_t i) { return std::max<double>(percentiles[i], 1) / tones.m_dWhiteLevel; };
    tones.m_dRange = params.m_dWhiteLevel * std::exp2(-values.m_dExposure) * part(79);
    // With part(39) at 0.2 this is 0.5; the highlights then come out as 0 for a part(75) of 0.45,
    // the shadows for a part(3) of 0.025.
    const double middle = part(39) / 0.4;
    values.m_dContrast = std::log2(7 * part(15) / part(63));
    values.m_dHighlight = std::log2(0.9 * middle / part(75));
    values.m_dShadow = std::log2(part(3) / (0.05 * middle));
    return values;
}
