/*
 * Translates between a request's adjustment record and the values that the stages work with.
 * RequestSettings::Take reads the request, its record and its camera profile to tell what kind of
 * work is wanted, while StageValues::Take turns the stored rationals and integers into floating
 * point, from either the colour or the monochrome group of fields. SetMeasuredValues goes the
 * other way and writes measured sliders back into a record, in the encoding that StageValues::Take
 * reads. Both Take methods first reset their object to its defaults, so one can be filled again
 * without keeping anything from an earlier request.
 */
#include "Library/lib_ImageProc/Src/RequestSettings.h"

#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

// The entry of a 1-based table, or its default when the number names none.
template <size_t n>
const char* Named(const char* const (&names)[n], uint32_t number, const char* otherwise) {
    // Number 1 gives names[0] and n gives the last entry; 0 and anything above n give `otherwise`,
    // so no record value can index outside the table.
    return number >= 1 && number <= n ? names[number - 1] : otherwise;
}

// The position is the number in the record: the ninth name, "Monochrome", belongs to the 9 that
// StageValues::Take tests for. A name inserted in the middle would shift all those behind it.
constexpr const char* kWhiteBalanceNames[] = {"Auto",         "Daylight",    "Shade",    "Overcast",
                                              "Incandescent", "Fluorescent", "Flash",    "Custom",
                                              "Monochrome",   "AutoLSP",     "ColorTemp"};
constexpr const char* kColorModeNames[] = {"Sepia",     "Monochrome",  "Standard",  "Vivid",
                                           "Neutral",   "Portrait",    "Landscape", "LCBlue",
                                           "SunsetRed", "ForestGreen", "LCYellow",  "Cinema"};

// These are the orientation codes of the Exif standard. The mirrored ones (2, 4, 5 and 7) are
// treated like an upright picture, as is an unknown code.
uint16_t Degrees(uint16_t orientation) {
    switch (orientation) {
        case 6:
            return 90;
        case 3:
            return 180;
        case 8:
            return 270;
        default:
            return 0;
    }
}

// The low byte of the field chooses; the rest says more about the file's own colour space.
uint32_t OutputColorSpace(uint32_t field) {
    // A field of 0x0103 has the low byte 3 and so gives kSpaces[2], which is 4. A low byte of 0 or
    // above 5 gives 2, the same as the default of m_uiColorSpace.
    constexpr uint32_t kSpaces[] = {2, 3, 4, 8, 11};
    uint32_t number = field & 0xFF;
    return number >= 1 && number <= std::size(kSpaces) ? kSpaces[number - 1] : 2;
}

FColorFloat UnitColor(uint16_t r, uint16_t g, uint16_t b) { return {US2FLOAT(r), US2FLOAT(g), US2FLOAT(b)}; }

// The hue is stored as signed hundredths in an unsigned field: 4500 becomes 45.0 and 0xEE6C
// becomes -45.0. The marker kNoDefringeHue would read as -0.01, so it has to be tested before the
// sign is applied. The other numbers are filled in even when the correction is off, so users must
// look at m_bOn first.
StageValues::Defringe DefringeOf(bool on, uint16_t hue, tagSRATIONAL second, tagSRATIONAL third) {
    return {on && hue != kNoDefringeHue, static_cast<int16_t>(hue) / 100.0, SRAT2FLOAT(second), SRAT2FLOAT(third)};
}

}  // namespace

bool RequestSettings::IsLow() const { return FUnicodeStr(m_usImageSize).StrStr("LOW") != nullptr; }
// Means something only after Take: in a fresh object all three flags are false and the answer is
// true.
bool RequestSettings::IsWhole() const { return !m_bReducedImageProc && !m_bZoom && !m_bLoupeReq; }

// The request must already have its record and its profile, since both pointers are followed
// without a test.
void RequestSettings::Take(const FIPManagerRequest& request) {
    *this = RequestSettings();
    const tagAdjustmentParameters& record = *request.m_pParameterSet;
    m_uiKind = request.m_uiKind;
    m_uiWindowId = record.usWindowId;
    m_uiCameraType = record.usCameraType;
    m_usParamText = static_cast<const char*>(record.pImageUniqueId);
    m_usImageSize = record.uiImageSizeMode == 4 ? "LOW" : "HI";
    m_uiRotate = Degrees(record.usOrientation);
    m_uiColorSpace = OutputColorSpace(record.uiColorSpace);
    m_uiParam6 = record.uiIsoSpeed;

    // Set before the two names below, which depend on it. For monochrome the names are fixed, but
    // m_eWB and m_eColorMode still hold the record's numbers.
    m_bBnW = request.m_bBnW;
    m_eWB = record.usWhiteBalance;
    m_usWBName = m_bBnW ? "Auto" : Named(kWhiteBalanceNames, m_eWB, "Auto");
    m_eColorMode = record.usColorMode;
    m_usColorModeName = m_bBnW ? "Standard" : Named(kColorModeNames, m_eColorMode, "Standard");

    // Gray balance and defringe requests count as picked whatever their coordinates are. An
    // automatic adjustment counts only when both coordinates are above 0, so a 0 in either one
    // means that no point was picked.
    m_bPickedPoint =
        request.m_uiType == FIPManagerRequest::GrayBalance || request.m_uiType == FIPManagerRequest::Defringe ||
        (request.m_uiType == FIPManagerRequest::AutoAdjust && request.m_fPickedX > 0 && request.m_fPickedY > 0);
    m_bLoupeReq = IsLoupeMode(m_uiKind);
    m_bReducedImageProc = IsPreviewMode(m_uiKind);
    m_bZoom = m_uiKind == MODE_ZOOM;
    m_bQuickDisplay = m_uiKind == MODE_QUICK_DISPLAY;
    m_bField66Is3 = record.uiImageHeaderWord2 == 3;
    m_uiOutFormat = request.m_uiOutputBitDepth == 16 ? 3 : 2;
    m_bAllFieldsPresent = record.auiPresence[0] == 0xFFFFFFFFu;
    const SensorProfile& profile = *request.m_pProfile;
    // The record's wish counts only if the profile has a nonzero field90Maximum. The next line
    // uses the result, so the order matters: a cropped readout selects the second frame even for
    // the profile's first camera type.
    m_bCroppedReadout = profile.field90Maximum != 0 && record.usCroppedReadout != 0;
    m_bOtherFrame = m_bCroppedReadout || m_uiCameraType != profile.cameraTypes[0];
}

// Fields that the chosen group doesn't set keep their defaults: monochrome leaves chroma,
// aberration and both fringes off, and colour leaves grain and the LV values off.
void StageValues::Take(const tagAdjustmentParameters& record, bool monochrome) {
    *this = StageValues();
    // The two loops write four regions and then five curve numbers, exactly the nine elements of
    // m_adToneCurve. Another entry in either list needs a larger array. The regions are converted
    // from rationals, while the curve numbers keep their stored scale, so 64 becomes 64.0.
    double* curve = m_adToneCurve;
    for (tagSRATIONAL region :
         {record.srToneCurveShadows, record.srToneCurveDarks, record.srToneCurveLights, record.srToneCurveHighlights}) {
        *curve++ = SRAT2FLOAT(region);
    }
    for (uint16_t point :
         {record.usToneCurveMode, record.usToneCurve1, record.usToneCurve2, record.usToneCurve3, record.usToneCurve4}) {
        *curve++ = point;
    }

    if (monochrome) {
        // The record's bit says that the step is on and the member says that it is skipped, hence
        // the negation. Only bit 0 counts.
        m_bHPByPass = !(record.bPreprocessOption2 & 1);
        m_dLuma = SRAT2FLOAT(record.srMonoLuma);
        m_dLuma2 = SRAT2FLOAT(record.srMonoStage2B);
        m_dResidual = SRAT2FLOAT(record.srMonoResidual);
        m_cfMix = UnitColor(record.usMonoMixR, record.usMonoMixG, record.usMonoMixB);
        m_dSharpness = SRAT2FLOAT(record.srMonoSharpness);
        m_bGrain = record.bGrain & 1;
        m_dGrainSize = SRAT2FLOAT(record.srGrainSize);
        m_dGrainSoftness = SRAT2FLOAT(record.srGrainSoftness);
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
    // Follows the mode alone, so it can be true while m_bCA is false, as with mode 2 and white
    // balance 9. m_bCA decides whether anything is corrected.
    m_bCAAuto = record.usAberrationMode == 2;
    m_dCAAmount = SRAT2FLOAT(record.srAberrationAmount);
    m_dCARed = SRAT2FLOAT(record.srAberrationRed);
    m_dCABlue = SRAT2FLOAT(record.srAberrationBlue);
    m_dSharpness = SRAT2FLOAT(record.srColorSharpness);
    m_dSaturation = SRAT2FLOAT(record.srColorSaturation);
    m_dHighB = SRAT2FLOAT(record.srHighlightBlend);
    uint16_t fringes = record.usDefringeFlags;
    // The flags act as two bits: 1 is green, 2 is magenta and 3 is both. Other values switch both
    // off.
    m_Green = DefringeOf(fringes == 1 || fringes == 3, record.usDefringeHue1, record.srDefringeAmount1,
                         record.srDefringeFuzz1);
    m_Magenta = DefringeOf(fringes == 2 || fringes == 3, record.usDefringeHue2, record.srDefringeAmount2,
                           record.srDefringeFuzz2);
    // A red of 0 or 1 stands for no adjustment and keeps the neutral {1, 1, 1}; green and blue are
    // then ignored. SetMeasuredValues relies on this when it writes 1.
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

void SetMeasuredValues(tagAdjustmentParameters& record, const AutoAdjustValues& values, bool monochrome) {
    for (tagSRATIONAL* region : {&record.srToneCurveShadows, &record.srToneCurveDarks, &record.srToneCurveLights,
                                 &record.srToneCurveHighlights}) {
        *region = FLOAT2SRATIONAL(0);
    }
    // Points at the quarters of a range that ends at 255 describe a straight curve, which changes
    // nothing.
    record.usToneCurveMode = 0;
    record.usToneCurve1 = 64;
    record.usToneCurve2 = 128;
    record.usToneCurve3 = 192;
    record.usToneCurve4 = 255;

    // Only the group in use is written. Saturation has no monochrome counterpart here, and the
    // monochrome colour adjustment stays as the record has it.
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
