/*
 * Translates the tags of a raw file into the capture fields of the adjustment record. Numbers may
 * be stored as ratios or as text, depending on the file's generation; both become a 64-bit Ratio,
 * which Signed or Unsigned then narrows to the record's 32-bit pairs. Facts that the file lacks
 * mostly get a fixed default, but ISO speed keeps what the record held, and the colour space is
 * worked out from the record's earlier value, so the record must be initialised before it is
 * filled.
 */
#include "VRF_ReadLib/cross/RecordFacts.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <optional>

#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/Compatible.h"
#include "VRF_ReadLib/cross/TagValue.h"

using namespace EmTagID;

namespace {

// Wide enough for the parts of signed and unsigned tags alike, and for multiplying them by a
// number of steps. The denominator may be 0, as a tag or a text can say so.
struct Ratio {
    int64_t numerator, denominator;

    Ratio(int64_t n, int64_t d) : numerator(n), denominator(d) {}
    explicit Ratio(tagRATIONAL ratio) : Ratio(ratio.uiNumerator, ratio.uiDenominator) {}
    explicit Ratio(tagSRATIONAL ratio) : Ratio(ratio.iNumerator, ratio.iDenominator) {}
};

int32_t Clamped(int64_t value) {
    return static_cast<int32_t>(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

// Reads the leading number and ignores what follows; a text without one gives 0, and one too large
// stops at the 32-bit limit.
int32_t Integer(const std::string& text) { return Clamped(std::strtoll(text.c_str(), nullptr, 10)); }

// "a/b", or a decimal number with "." or ",", of which nine decimals count.
Ratio ParseRatio(const std::string& text) {
    if (const size_t slash = text.find('/'); slash != std::string::npos) {
        return {Integer(text.substr(0, slash)), Integer(text.substr(slash + 1))};
    }
    const size_t point = text.find_first_of(".,");
    if (point == std::string::npos) return {Integer(text), 1};
    int64_t decimals = 0, denominator = 1;
    // Nine decimals keep the denominator at 10^9 or less, so that a 32-bit whole part times it
    // still fits 64 bits.
    for (size_t i = point + 1; i < text.size() && i <= point + 9 && text[i] >= '0' && text[i] <= '9'; ++i) {
        decimals = decimals * 10 + text[i] - '0';
        denominator *= 10;
    }
    // The sign is looked up in the text because the whole part of "-0.7" is 0 and loses it. The
    // result is 0 * 10 - 7, thus -7/10.
    const bool negative = text.find('-') < point;
    return {Integer(text.substr(0, point)) * denominator + (negative ? -decimals : decimals), denominator};
}

// A decimal text as a whole number of steps, cut towards zero; "a/b" stays as it is.
Ratio InSteps(const std::string& text, int64_t steps) {
    const Ratio value = ParseRatio(text);
    // Must come before the division, as "1/0" has a zero denominator; decimal texts have at least
    // 1.
    if (text.find('/') != std::string::npos) return value;
    // With 10 steps "-1.25" is -125/100: whole -1, rest -25, thus -10 - 2 = -12 over 10. Scaling
    // both parts separately avoids the overflow that multiplying the full numerator could cause.
    const auto [whole, rest] = std::lldiv(value.numerator, value.denominator);
    return {whole * steps + rest * steps / value.denominator, steps};
}

tagSRATIONAL Signed(Ratio value) { return {Clamped(value.numerator), Clamped(value.denominator)}; }

tagRATIONAL Unsigned(Ratio value) {
    // Negative and undefined ratios become 0/1, so the denominator is never 0 here.
    if (value.numerator <= 0 || value.denominator <= 0) return {0, 1};
    // Halving both parts roughly keeps the quotient: 5000000000/100000 becomes 2500000000/50000.
    while (std::max(value.numerator, value.denominator) > std::numeric_limits<uint32_t>::max()) {
        value.numerator /= 2;
        value.denominator /= 2;
    }
    return {static_cast<uint32_t>(value.numerator), static_cast<uint32_t>(value.denominator)};
}

// The ratio of a tag. Without one a text in its place, in steps.
template <class Rational>
Ratio RatioOrText(const ImageFileInfo& file, uint32_t tag, uint32_t textTag, int64_t steps) {
    const std::optional<Rational> ratio = TagRatio<Rational>(file, tag);
    return ratio ? Ratio(*ratio) : InSteps(TagText(file, textTag), steps);
}

// An empty first text counts as missing here, whereas value_or, used elsewhere, falls back just
// when there is no value at all.
std::string FirstText(const ImageFileInfo& file, uint32_t tag, uint32_t otherTag) {
    const std::string text = TagText(file, tag);
    return text.empty() ? TagText(file, otherTag) : text;
}

// Tries the shutter setting, then the exposure time. A stored ratio ends the search even when it
// is zero, while a text must be positive to count.
tagRATIONAL ExposureTime(const ImageFileInfo& file) {
    const bool newer = IsNewer(file);
    for (uint32_t tag : {newer ? MakerNote + Tag::ShutterSetting : Property + Tag::ShutterSetting,
                         newer ? Exif + Tag::ExposureTime : Property + Tag::ExposureTime}) {
        if (const auto value = TagValue<tagRATIONAL>(file, tag)) return Unsigned(Ratio(*value));
        const Ratio value = ParseRatio(TagText(file, tag));
        if (value.numerator <= 0 || value.denominator <= 0) continue;
        // "0.004" is read as 4/1000 and reduced to 1/250.
        const int64_t divisor = std::gcd(value.numerator, value.denominator);
        return Unsigned({value.numerator / divisor, value.denominator / divisor});
    }
    return {0, 1};
}

bool FlashFired(const ImageFileInfo& file) {
    constexpr uint16_t fired = 1;  // the other bits tell about red eyes and reflected light
    // The tag may be stored signed or unsigned, so both types are tried. A value of 9 has the
    // lowest bit set and means fired, 16 does not.
    if (const auto flash = TagValue<uint16_t>(file, Exif + Tag::Flash)) return *flash & fired;
    if (const auto flash = TagValue<int16_t>(file, Exif + Tag::Flash)) return *flash & fired;
    const std::string text = TagText(file, Property + Tag::Flash);
    // Without the tag, any text but "OFF" counts as fired; no text means not fired.
    return !text.empty() && text != "OFF";
}

// Degrees become Exif orientation codes. A missing tag counts as upright, an angle that is no
// quarter turn gives 0. Codes 6 and 8 are those for which getOutputImageSize swaps width and
// height.
uint16_t Orientation(const ImageFileInfo& file) {
    switch (TagValue<uint32_t>(file, Rotation).value_or(0)) {
        case 0:
            return 1;
        case 90:
            return 6;
        case 180:
            return 3;
        case 270:
            return 8;
        default:
            return 0;
    }
}

uint32_t ImageSizeMode(const ImageFileInfo& file) {
    const std::string resolution =
        TagValue<std::string>(file, MakerNote + Tag::Resolution).value_or(TagText(file, Property + Tag::Resolution));
    // Compares with the names the program itself uses, so the match is exact and an unfamiliar
    // text ends as unknown.
    for (EImageSize size : {IMAGE_SIZE_HI, IMAGE_SIZE_MED, IMAGE_SIZE_LOW}) {
        if (resolution == ImageSizeName(size)) return size;
    }
    return IMAGE_SIZE_UNKNOWN;
}

uint32_t FocusMode(const ImageFileInfo& file) {
    const std::string mode = FirstText(file, Property + Tag::FocusMode, MakerNote + Tag::FocusMode);
    return mode == "AF" ? 1 : mode == "NO LOCK" ? 2 : mode == "M" ? 3 : mode == "AUTOSELECT" ? 4 : 0;
}

}  // namespace

// Reads from the first frame, except for the colour space, which needs the whole file.
void fillAdjustParamFromFileInfo(const ImageFileInfo& whole, uint32_t imageHeaderWord2,
                                 tagAdjustmentParameters& record) {
    const ImageFileInfo& file = whole.firstFrame();
    const bool newer = IsNewer(file);
    record.rExposureTime = ExposureTime(file);

    record.rFocalLength =
        Unsigned(RatioOrText<tagRATIONAL>(file, Exif + Tag::FocalLength, Property + Tag::FocalLength, 10));
    // Five decimals are kept: "2.8" becomes 280000/100000. Lengths and exposure corrections keep
    // one.
    record.rFNumber = Unsigned(RatioOrText<tagRATIONAL>(file, Exif + Tag::FNumber, Property + Tag::FNumber, 100000));
    record.rSubjectDistance = TagRatio<tagRATIONAL>(file, Exif + Tag::SubjectDistance).value_or(tagRATIONAL{0, 1});
    record.srExposureBias =
        Signed(RatioOrText<tagSRATIONAL>(file, Exif + Tag::ExposureBias, Property + Tag::ExposureBias, 10));
    record.srFlashExposureBias = Signed(
        RatioOrText<tagSRATIONAL>(file, MakerNote + Tag::FlashExposureBias, Property + Tag::FlashExposureBias, 10));

    if (const std::string iso = FirstText(file, Property + Tag::IsoSpeed, Exif + Tag::IsoSpeed); !iso.empty())
        record.uiIsoSpeed = Integer(iso);
    record.usOrientation = Orientation(file);

    record.ullProcessVersion = file.checkVRFFileVersion();
    // getProcessMode can answer 65535 for unknown; comparing with 1 turns that into 0.
    record.usProcessMode = getProcessMode(file) == 1;
    record.usCameraType = CameraType(file);
    record.bFlashFired = FlashFired(file);

    record.uiImageSizeMode = ImageSizeMode(file);
    record.uiColorSpace = getColorSpacePhoto(whole, record.uiColorSpace);
    record.uiImageHeaderWord2 = imageHeaderWord2;

    record.usBracketInfo = 65535;
    const std::string burst = FirstText(file, Property + Tag::Burst, MakerNote + Tag::Burst);
    // 65535 marks a missing text, so that index 0 remains a real one.
    record.usBurstIndex = burst.empty() ? 65535 : static_cast<uint16_t>(Integer(burst));
    record.usCaptureWhiteBalance = getWhiteBalance(file, Property + Tag::WhiteBalance);
    record.usCaptureColorMode = getColorMode(file, Property + Tag::ColorMode);
    record.uiFocusMode = FocusMode(file);

    // Stays in place when the file gives no usable value. Its quotient would be 1, so it has to be
    // recognised by its parts.
    record.srExposureNet = {-1, -1};
    const std::string exposureNet = TagText(file, Property + Tag::ExposureNet);
    if (newer) {
        record.srExposureNet =
            TagRatio<tagSRATIONAL>(file, MakerNote + Tag::ExposureNet).value_or(record.srExposureNet);
    } else if (float number; floatParse(exposureNet, number)) {
        record.srExposureNet = Signed(InSteps(exposureNet, 100));
    }

    const std::string exposure = TagText(file, Property + Tag::ExposureUsed);
    const auto time = TagRatio<tagRATIONAL>(file, Exif + Tag::ExposureTime);
    record.srCaptureExposure = {-1, 1};
    if (newer && time) {
        // Thousandths of a second, cut to a whole number: 1/250 gives 4, 1/2000 gives 0. The
        // product needs 64 bits.
        record.srCaptureExposure.iNumerator = Clamped(int64_t{time->uiNumerator} * 1000 / time->uiDenominator);
    }
    if (!newer && !exposure.empty()) record.srCaptureExposure.iNumerator = Integer(exposure);

    // These last settings are the same for every file.
    record.usOption91 = record.usOption92 = 0;
    record.usOption94 = 3;
    record.srValue103 = record.srValue104 = {0, 10};
    record.bAutoFirstStrip = record.bOption111 = record.bOption112 = 1;
}

// Prefers the text tag, even if it is empty. Otherwise the bytes of the other identifier are
// strung together without their zeros, wherever those stand: 65, 0, 66 gives "AB". The result is
// empty when both are missing.
std::string ImageUniqueId(const ImageFileInfo& whole) {
    const ImageFileInfo& file = whole.firstFrame();
    if (const auto text = TagValue<std::string>(file, Exif + Tag::ImageUniqueId)) return *text;
    std::string id;
    for (uint8_t byte : TagValue<std::vector<uint8_t>>(file, UniqueIdentifier).value_or(std::vector<uint8_t>{})) {
        if (byte != 0) id += static_cast<char>(byte);
    }
    return id;
}

// Answers the second-lowest bit of the mark, or 65535 when the file has no mark: 6 gives 1, 5
// gives 0.
uint16_t getProcessMode(const ImageFileInfo& file) {
    uint32_t markBits = 0;
    return file.getFileTagMarkValue(markBits) ? (markBits & 2) != 0 : 65535;
}
