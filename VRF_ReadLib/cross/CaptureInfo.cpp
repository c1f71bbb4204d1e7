/*
 * Gathers what the dialog shows about a capture, turning tag values into texts, codes and tenths.
 * getCaptureInfo fills one record field by field; its ratios are read by TagRatio and then
 * formatted, and a denominator of 0 stands for "no value" all the way through. getInitialFillLight
 * picks its tag by the file's age, the base setting and whether the picture is monochrome. The
 * three public functions don't call one another.
 */
#include "VRF_ReadLib/cross/CaptureInfo.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/CaptureFacts.h"
#include "VRF_ReadLib/cross/TagValue.h"

using namespace EmTagID;

namespace {

// With a point, whatever the conventions of the process are.
std::string Decimal(float value, std::chars_format format, int precision) {
    // 64 characters hold even the largest float with one decimal, which has 39 digits before the
    // point. to_chars writes no terminator, so its end pointer gives the length.
    char text[64];
    return {text, std::to_chars(text, std::end(text), value, format, precision).ptr};
}

struct Ratio {
    uint32_t numerator = 0, denominator = 0;
    float Value() const { return static_cast<float>(numerator) / static_cast<float>(denominator); }
};

// Without a value the denominator is 0.
Ratio TagRatio(const ImageFileInfo& file, uint32_t tag) {
    const auto values = TagValue<std::vector<uint32_t>>(file, tag);
    return values && values->size() >= 2 ? Ratio{(*values)[0], (*values)[1]} : Ratio{};
}

// Short times as the fraction that photographers know, long ones in seconds with a decimal where it counts.
std::string ExposureTime(Ratio time) {
    if (time.denominator == 0) return "";
    const float seconds = time.Value();
    // 0.3 s is the border: 1/250 stays "1/250", 5/10 becomes "0.5" and 2/1 becomes "2". The
    // fraction isn't reduced.
    if (seconds < 0.3f) return std::to_string(time.numerator) + "/" + std::to_string(time.denominator);
    const bool whole = static_cast<uint64_t>(seconds * 10) % 10 == 0;
    return whole ? std::to_string(static_cast<uint64_t>(seconds)) : Decimal(seconds, std::chars_format::fixed, 1);
}

std::string FocalLength(Ratio length) {
    if (length.denominator == 0) return "";
    // 500/10 gives "50" and 243/10 gives "24.3".
    if (length.numerator % length.denominator == 0) return std::to_string(length.numerator / length.denominator);
    return Decimal(length.Value(), std::chars_format::general, 6);
}

int Tenths(std::optional<float> value) {
    const float tenths = value.value_or(0) * 10;  // in floats, where 0.7 x 10 is 7
    // NaN would pass through clamp, and converting it, or a float beyond the range of int, is
    // undefined.
    return std::isnan(tenths) ? 0 : static_cast<int>(std::clamp(tenths, -1e9f, 1e9f));
}

int TenthsOfRatio(const ImageFileInfo& file, uint32_t tag) {
    const auto values = TagValue<std::vector<int32_t>>(file, tag);
    if (!values || values->size() < 2 || (*values)[1] == 0) return 0;
    // In 64 bits the product can't overflow. The result is cut towards zero: -7/10 gives -7 and
    // 1/3 gives 3.
    const int64_t tenths = int64_t{(*values)[0]} * 10 / (*values)[1];
    return static_cast<int>(std::clamp<int64_t>(tenths, -1000000000, 1000000000));
}

}  // namespace

tCaptureInfo getCaptureInfo(const ImageFileInfo& file) {
    tCaptureInfo info;
    // The EXIF numbers here and below have names in EmTagID.h: 0x9003 is DateTime, 0x829D FNumber,
    // 0x829A ExposureTime, 0x8827 IsoSpeed and 0x920A FocalLength.
    info.dateTime = TagText(file, Exif + 0x9003);
    if (const Ratio fNumber = TagRatio(file, Exif + 0x829D); fNumber.denominator != 0) info.fNumber = fNumber.Value();
    info.exposureTime = ExposureTime(TagRatio(file, Exif + 0x829A));
    info.iso = TagText(file, Exif + 0x8827);
    info.exposureMode = getExposureMode(file);
    info.focalLength = FocalLength(TagRatio(file, Exif + 0x920A));
    info.focalLength35mm = TagText(file, Exif + 0xA405);
    info.resolution = TagText(file, MakerNote + 0x04);
    info.fileSize = static_cast<float>(file.fileSize) / (1 << 20);
    info.colorMode = getColorModeDisp(file, MakerNote + 0x59);
    // The dialog's code for Monochrome in CameraCodes.cpp; a monochrome colour mode overrides
    // whatever white balance the file names.
    constexpr uint16_t monochrome = 12;
    info.whiteBalance = info.colorMode == 2 ? monochrome : getWhiteBalanceDisp(file, MakerNote + 0x58);
    return info;
}

int getInitialFillLight(const ImageFileInfo& file, int baseSetting) {
    if (baseSetting != E_BASE_CAPTURE && baseSetting != E_BASE_SAVED) return 0;
    const bool saved = baseSetting == E_BASE_SAVED;
    const uint16_t mode = saved ? getProcessMode(file) : 0;
    if (!IsNewer(file)) {
        const bool monochrome = saved ? mode == 1 : TagText(file, ColorModeLabel) == "Monochrome";
        return Tenths(TagValue<float>(file, OldSetting + (monochrome ? 0x23 : 0x0A)));
    }
    if (saved) return TenthsOfRatio(file, getLastSection(file, mode) + (mode == 1 ? 22 : 9));
    // 9 and 0x16 = 22 are the same places as in a saved section. A missing colour mode compares
    // unequal to 2 and so reads as colour.
    return TenthsOfRatio(file, Setting + (TagValue<uint8_t>(file, Setting + 2) == 2 ? 0x16 : 0x09));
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
        default:
            return "ProPhoto RGB";
    }
}
