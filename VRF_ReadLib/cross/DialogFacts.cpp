/*
 * Answers the develop dialog's questions about a file: the capture record, the starting fill light
 * and the name of the colour space. Ratios come from TagRatio as optional values and are formatted
 * only when present, so absent ones leave the record's defaults. Codes come from the getters of
 * CameraCodes.h. The fill light is read from a place that depends on the file's age, the base
 * setting and monochrome development.
 */
#include "VRF_ReadLib/cross/DialogFacts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/RecordFacts.h"
#include "VRF_ReadLib/cross/TagValue.h"

using namespace EmTagID;

namespace {

// With a point, whatever the conventions of the process are.
std::string Decimal(float value, std::chars_format format, int precision) {
    // The range up to the returned pointer makes the string, as to_chars adds no terminator.
    char text[64];
    return {text, std::to_chars(text, std::end(text), value, format, precision).ptr};
}

// Short times as the fraction that photographers know, long ones in seconds with a decimal where it counts.
std::string ExposureTime(tagRATIONAL time) {
    const auto seconds = static_cast<float>(RAT2FLOAT(time));
    if (seconds < 0.3f) return std::to_string(time.uiNumerator) + "/" + std::to_string(time.uiDenominator);
    // Looks at the first decimal alone: 2.04 s gives 20 and so "2", 2.5 s gives 25 and so "2.5".
    const bool whole = static_cast<uint64_t>(seconds * 10) % 10 == 0;
    return whole ? std::to_string(static_cast<uint64_t>(seconds)) : Decimal(seconds, std::chars_format::fixed, 1);
}

// Needs a denominator other than 0, as the remainder is undefined otherwise. 50/1 gives "50",
// 243/10 gives "24.3".
std::string FocalLength(tagRATIONAL length) {
    if (length.uiNumerator % length.uiDenominator == 0) {
        return std::to_string(length.uiNumerator / length.uiDenominator);
    }
    return Decimal(static_cast<float>(RAT2FLOAT(length)), std::chars_format::general, 6);
}

int Tenths(std::optional<float> value) {
    const float tenths = value.value_or(0) * 10;  // in floats, where 0.7 x 10 is 7
    // The limits fit an int; a float outside its range, or NaN, must not reach the cast.
    return std::isnan(tenths) ? 0 : static_cast<int>(std::clamp(tenths, -1e9f, 1e9f));
}

int TenthsOfRatio(const ImageFileInfo& file, uint32_t tag) {
    const auto ratio = TagRatio<tagSRATIONAL>(file, tag);
    if (!ratio) return 0;
    // Multiplies before dividing to keep the tenths: 3/2 gives 15, where dividing first would give
    // 10.
    const int64_t tenths = int64_t{ratio->iNumerator} * 10 / ratio->iDenominator;
    return static_cast<int>(std::clamp<int64_t>(tenths, -1000000000, 1000000000));
}

}  // namespace

tCaptureInfo getCaptureInfo(const ImageFileInfo& file) {
    tCaptureInfo info;
    info.dateTime = TagText(file, Exif + Tag::DateTime);
    if (const auto ratio = TagRatio<tagRATIONAL>(file, Exif + Tag::FNumber)) {
        info.fNumber = static_cast<float>(RAT2FLOAT(*ratio));
    }
    if (const auto time = TagRatio<tagRATIONAL>(file, Exif + Tag::ExposureTime))
        info.exposureTime = ExposureTime(*time);
    info.iso = TagText(file, Exif + Tag::IsoSpeed);
    info.exposureMode = getExposureMode(file);
    if (const auto length = TagRatio<tagRATIONAL>(file, Exif + Tag::FocalLength))
        info.focalLength = FocalLength(*length);
    info.focalLength35mm = TagText(file, Exif + Tag::FocalLength35mm);
    info.resolution = TagText(file, MakerNote + Tag::Resolution);
    info.fileSize = static_cast<float>(file.fileSize) / (1 << 20);
    info.colorMode = getColorModeDisp(file, MakerNote + Tag::ColorMode);
    constexpr uint16_t monochrome = 12;
    // Colour mode 2 is monochrome; the white balance then reads 12, Monochrome among the dialog's
    // codes, whatever the file's text is.
    info.whiteBalance = info.colorMode == 2 ? monochrome : getWhiteBalanceDisp(file, MakerNote + Tag::WhiteBalance);
    return info;
}

int getInitialFillLight(const ImageFileInfo& file, int baseSetting) {
    // Where a file keeps the fill light of colour and of monochrome pictures.
    constexpr uint32_t older[] = {OldSetting + 0x0A, OldSetting + 0x23}, newer[] = {9, 22};

    if (baseSetting != E_BASE_CAPTURE && baseSetting != E_BASE_SAVED) return 0;
    const bool saved = baseSetting == E_BASE_SAVED;
    const uint16_t mode = saved ? getProcessMode(file) : 0;
    if (!IsNewer(file)) {
        const bool monochrome = saved ? mode == 1 : TagText(file, ColorModeLabel) == "Monochrome";
        return Tenths(TagValue<float>(file, older[monochrome]));
    }
    // `newer` holds offsets, added to the base of a saved section or to Setting, whereas `older`
    // holds whole tags. In both, true picks the monochrome entry.
    if (saved) return TenthsOfRatio(file, getLastSection(file, mode) + newer[mode == 1]);
    return TenthsOfRatio(file, Setting + newer[TagValue<uint8_t>(file, ColorModeSetting) == 2]);
}

std::string getColorSpace(const ImageFileInfo& file) {
    switch (getColorSpaceFromTag(file)) {
        case 0:
            return "Unknown";
        case 1:
            return "sRGB";
        case 2:
            return "Adobe RGB";
        case 3:
            return "Apple RGB";
        case 4:
            return "ColorMatch RGB";
        // The code can only be 5 here, since getColorSpaceFromTag answers 0 to 5.
        default:
            return "ProPhoto RGB";
    }
}
