/*
 * Translates between the adjustment record, with its rationals and integer codes, and the plain
 * values that the stages use. One direction reads a whole set of values, the other writes measured
 * ones back into the record. The record keeps separate fields for monochrome and colour pictures,
 * so both directions branch on that flag after the tone curve, which the two kinds share. A caller
 * must pass the same flag both ways to get back what was written.
 */
#include "Library/lib_PixelProc2/Src/Parameters/StageValues.h"

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

FColorFloat UnitColor(uint16_t r, uint16_t g, uint16_t b) { return {US2FLOAT(r), US2FLOAT(g), US2FLOAT(b)}; }

StageValues::Defringe DefringeOf(bool on, uint16_t hue, tagSRATIONAL second, tagSRATIONAL third) {
    // The hue is a signed number of hundredths kept in an unsigned field: 65436 is read as -100
    // and becomes -1.0. One reserved hue switches the correction off even when its flag is set.
    return {on && hue != kNoDefringeHue, static_cast<int16_t>(hue) / 100.0, SRAT2FLOAT(second), SRAT2FLOAT(third)};
}

}  // namespace

// Everything is reset first, so values that the chosen branch doesn't set hold their defaults and
// nothing remains from an earlier record. For monochrome these include chroma, saturation,
// defringing and aberration.
void StageValues::Take(const tagAdjustmentParameters& record, bool monochrome) {
    *this = StageValues();
    m_ToneCurve = {{SRAT2FLOAT(record.srToneCurveShadows), SRAT2FLOAT(record.srToneCurveDarks),
                    SRAT2FLOAT(record.srToneCurveLights), SRAT2FLOAT(record.srToneCurveHighlights)},
                   record.usToneCurveMode,
                   {record.usToneCurve1, record.usToneCurve2, record.usToneCurve3, record.usToneCurve4}};

    if (monochrome) {
        // The record's bit means that the step is on, the value that it is bypassed, hence the
        // negation. Only the lowest bit counts.
        m_bHPByPass = !(record.bPreprocessOption2 & 1);
        m_dLuma = SRAT2FLOAT(record.srMonoLuma);
        m_dLuma2 = SRAT2FLOAT(record.srMonoStage2B);
        m_dResidual = SRAT2FLOAT(record.srMonoResidual);
        m_cfMix = UnitColor(record.usMonoMixR, record.usMonoMixG, record.usMonoMixB);
        m_dSharpness = SRAT2FLOAT(record.srMonoSharpness);
        m_bGrain = record.bGrain & 1;
        m_dGrainSize = SRAT2FLOAT(record.srGrainSize);
        m_dGrainSoftness = SRAT2FLOAT(record.srGrainSoftness);
        // Monochrome pictures have a fixed value here; the record's highlight blend is read for
        // colour ones only.
        m_dHighB = 1;
        m_bLV = record.bLV & 1;
        m_dLVAmount = SRAT2FLOAT(record.srLVAmount);
        m_dLVMidPoint = SRAT2FLOAT(record.srLVMidpoint);
        m_cfColorAdjust = UnitColor(record.usMonoColorAdjustR, record.usMonoColorAdjustG, record.usMonoColorAdjustB);
        m_dShadows = SRAT2FLOAT(record.srMonoShadow);
        m_dContrast = SRAT2FLOAT(record.srMonoContrast);
        m_dExposure = SRAT2FLOAT(record.srMonoExposure);
        m_dHighlights = SRAT2FLOAT(record.srMonoHighlight);
        m_dRetinex = SRAT2FLOAT(record.srMonoFillLight);
        return;
    }
    m_bHPByPass = !(record.bPreprocessOption1 & 1);
    m_dChroma = SRAT2FLOAT(record.srChroma);
    m_dLuma = SRAT2FLOAT(record.srColorLuma);
    m_dLuma2 = SRAT2FLOAT(record.srColorStage2B);
    m_dResidual = SRAT2FLOAT(record.srColorResidual);
    // The "Monochrome" white balance leaves no colour errors to correct.
    constexpr uint16_t kMonochromeWhiteBalance = 9;
    m_bCA = (record.usAberrationMode == 1 || record.usAberrationMode == 2) &&
            record.usWhiteBalance != kMonochromeWhiteBalance;
    // This looks at the mode alone, so it can be set while m_bCA is off because of the white
    // balance. Check m_bCA first.
    m_bCAAuto = record.usAberrationMode == 2;
    m_dCAAmount = SRAT2FLOAT(record.srAberrationAmount);
    m_dCARed = SRAT2FLOAT(record.srAberrationRed);
    m_dCABlue = SRAT2FLOAT(record.srAberrationBlue);
    m_dSharpness = SRAT2FLOAT(record.srColorSharpness);
    m_dSaturation = SRAT2FLOAT(record.srColorSaturation);
    m_dHighB = SRAT2FLOAT(record.srHighlightBlend);
    // 1 selects the first correction, 2 the second and 3 both; other values leave both off.
    uint16_t fringes = record.usDefringeFlags;
    m_Green = DefringeOf(fringes == 1 || fringes == 3, record.usDefringeHue1, record.srDefringeAmount1,
                         record.srDefringeFuzz1);
    m_Magenta = DefringeOf(fringes == 2 || fringes == 3, record.usDefringeHue2, record.srDefringeAmount2,
                           record.srDefringeFuzz2);
    // Red decides for all three channels: at 0 or 1 the adjustment counts as not set and the
    // default stays. SetMeasuredValues relies on this when it writes 1 for none.
    if (record.usColorAdjustR > 1) {
        m_cfColorAdjust = UnitColor(record.usColorAdjustR, record.usColorAdjustG, record.usColorAdjustB);
    }
    m_dShadows = SRAT2FLOAT(record.srColorShadow);
    m_dContrast = SRAT2FLOAT(record.srColorContrast);
    m_dExposure = SRAT2FLOAT(record.srColorExposure);
    m_dHighlights = SRAT2FLOAT(record.srColorHighlight);
    m_dRetinex = SRAT2FLOAT(record.srColorFillLight);
    m_bGCRemoval = record.usOption89 != 0;
}

// Overwrites just the fields that a measurement covers and leaves the rest of the record as the
// user set it.
void SetMeasuredValues(tagAdjustmentParameters& record, const AutoAdjustValues& values, bool monochrome) {
    for (tagSRATIONAL* region : {&record.srToneCurveShadows, &record.srToneCurveDarks, &record.srToneCurveLights,
                                 &record.srToneCurveHighlights}) {
        *region = FLOAT2SRATIONAL(0);
    }
    // The tone curve goes back to neutral: no shift in any region, and borders at about the
    // quarters of a range that ends at 255.
    record.usToneCurveMode = 0;
    record.usToneCurve1 = 64;
    record.usToneCurve2 = 128;
    record.usToneCurve3 = 192;
    record.usToneCurve4 = 255;

    // The measured saturation has no use here, and the monochrome colour adjustment keeps its
    // values.
    if (monochrome) {
        record.srMonoExposure = FLOAT2SRATIONAL(values.m_dExposure);
        record.srMonoContrast = FLOAT2SRATIONAL(values.m_dContrast);
        record.srMonoShadow = FLOAT2SRATIONAL(values.m_dShadow);
        record.srMonoHighlight = FLOAT2SRATIONAL(values.m_dHighlight);
        record.srMonoSharpness = FLOAT2SRATIONAL(values.m_dSharpness);
        record.srMonoFillLight = FLOAT2SRATIONAL(values.m_dFillLight);
        return;
    }
    record.srColorExposure = FLOAT2SRATIONAL(values.m_dExposure);
    record.srColorContrast = FLOAT2SRATIONAL(values.m_dContrast);
    record.srColorShadow = FLOAT2SRATIONAL(values.m_dShadow);
    record.srColorHighlight = FLOAT2SRATIONAL(values.m_dHighlight);
    record.srColorSaturation = FLOAT2SRATIONAL(values.m_dSaturation);
    record.srColorSharpness = FLOAT2SRATIONAL(values.m_dSharpness);
    record.srColorFillLight = FLOAT2SRATIONAL(values.m_dFillLight);
    record.usColorAdjustR = record.usColorAdjustG = record.usColorAdjustB = 1;  // none
}
