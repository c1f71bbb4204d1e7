/*
 * Translates the camera's texts into numeric codes by way of small tables. White balance, colour
 * mode and exposure mode are looked up through CodeOfTag, except that the engine's getters read a
 * number directly from newer files or for tag 0. Colour space first asks CameraType, which works
 * from the process version, the sensor text or the raw format. Nothing is kept between calls.
 */
#include "VRF_ReadLib/cross/CameraCodes.h"

#include <cstdlib>
#include <span>

#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/TagValue.h"

using namespace EmTagID;

namespace {

struct Name {
    std::string_view text;
    uint16_t code;
};

constexpr Name WhiteBalances[] = {
    {"Auto", 1},   {"Sunlight", 2},     {"Daylight", 2},       {"Shade", 3},       {"Overcast", 4},
    {"Cloudy", 4}, {"Incandescent", 5}, {"Tungsten", 5},       {"Fluorescent", 6}, {"Flash", 7},
    {"Custom", 8}, {"Monochrome", 9},   {"Auto(Natural)", 10}, {"ColorTemp", 11},
};
// Sunlight and Daylight share a code for the engine but not here, so the numbers differ from there
// on. getCaptureInfo has the 12 of Monochrome written out and must follow a change.
constexpr Name WhiteBalancesDisp[] = {
    {"Auto", 1},         {"Sunlight", 2}, {"Daylight", 3},    {"Shade", 4},          {"Overcast", 5},   {"Cloudy", 6},
    {"Incandescent", 7}, {"Tungsten", 8}, {"Fluorescent", 9}, {"Flash", 10},         {"Custom", 11},    {"Custom1", 11},
    {"Custom2", 11},     {"Custom3", 11}, {"Monochrome", 12}, {"Auto(Natural)", 13}, {"ColorTemp", 14},
};
// Code 2 must stay the monochrome one: ProcessModeOfColorMode and getCaptureInfo compare with it.
constexpr Name ColorModes[] = {
    {"SEPIA", 1},     {"Sepia", 1},    {"B&W", 2},          {"Monochrome", 2}, {"Standard", 3},
    {"Vivid", 4},     {"Neutral", 5},  {"Portrait", 6},     {"Landscape", 7},  {"LCBlue", 8},
    {"SunsetRed", 9}, {"LCGreen", 10}, {"ForestGreen", 10}, {"LCYellow", 11},  {"Cinematic", 12},
};
constexpr Name ExposureModes[] = {{"P", 1}, {"A", 2}, {"S", 3}, {"M", 4}, {"O", 5}};
constexpr Name ColorSpaces[] = {
    {"sRGB", 1}, {"AdobeRGB(1998)", 2}, {"AppleRGB", 3}, {"Colormatch RGB", 4}, {"ROMM RGB", 5}};

// The comparison is exact, case included, so SEPIA and Sepia need an entry each.
uint16_t CodeOf(std::span<const Name> names, std::string_view text, uint16_t otherwise) {
    for (const Name& name : names) {
        if (name.text == text) return name.code;
    }
    return otherwise;
}

// `otherwise` is for a text that the table lacks; a missing tag gives 0 even so.
uint16_t CodeOfTag(std::span<const Name> names, const ImageFileInfo& file, uint32_t tag, uint16_t otherwise) {
    const std::optional<std::string> text = TagValue<std::string>(file, tag);
    return text ? CodeOf(names, *text, otherwise) : 0;
}

constexpr uint16_t StandardMode = 3;

}  // namespace

uint16_t getWhiteBalance(const ImageFileInfo& file, uint32_t tag) {
    if (tag == 0 || IsNewer(file)) return TagValue<uint8_t>(file, WhiteBalanceSetting).value_or(0);
    return CodeOfTag(WhiteBalances, file, tag, 0);
}

uint16_t getColorMode(const ImageFileInfo& file, uint32_t tag) {
    if (tag == 0 || IsNewer(file)) return TagValue<uint8_t>(file, ColorModeSetting).value_or(0);
    return CodeOfTag(ColorModes, file, tag, StandardMode);
}

uint16_t getWhiteBalanceDisp(const ImageFileInfo& file, uint32_t tag) {
    return CodeOfTag(WhiteBalancesDisp, file, tag, 0);
}

uint16_t getColorModeDisp(const ImageFileInfo& file, uint32_t tag) {
    return CodeOfTag(ColorModes, file, tag, StandardMode);
}

uint16_t getExposureMode(const ImageFileInfo& file) {
    return CodeOfTag(ExposureModes, file, MakerNote + Tag::ExposureMode, 0);
}

uint16_t CameraType(const ImageFileInfo& file) {
    const uint64_t processVersion = file.checkVRFFileVersion();
    const uint32_t major = MajorVersion(processVersion);
    if (!IsNewer(file)) {
        const std::string sensor = TagText(file, MakerNote + Tag::Sensor);
        if (sensor.empty()) return major == 1 ? 13 : major == 0 ? 7 : 0;
        // "F20" gives 20; a bare "F" or another first letter gives 0.
        return sensor[0] == 'F' ? static_cast<uint16_t>(std::strtol(&sensor[1], nullptr, 10)) : 0;
    }
    const uint32_t format = file.rawDataFormat;
    if (format == 35 || format == 36) return 22;
    if (format == 37 || format == 38) return 23;
    if (format >= 39 && format <= 42) return 24;
    return processVersion == ProcessVersion(3, 0, 0, 0) ? 23 : 0;
}

uint16_t getColorSpaceFromTag(const ImageFileInfo& file) {
    if (CameraType(file) == 7) return 1;
    const std::string exif = TagText(file, Exif + Tag::ColorSpace);
    if (exif.empty()) return 0;
    // A value of 65535 with the name AdobeRGB(1998) goes on to the table and gives 2; a name that
    // is missing or unknown gives 1.
    if (std::atoi(exif.c_str()) == 1) return 1;
    // The standard tag knows only sRGB; the camera's own tells the others apart.
    return CodeOf(ColorSpaces, TagText(file, MakerNote + Tag::NamedColorSpace), 1);
}

uint32_t getColorSpacePhoto(const ImageFileInfo& file, uint32_t otherwise) {
    if (file.header.fileType != EmFileType::VRF) return 0;
    switch (getColorSpaceFromTag(file)) {
        case 1:
            return 1;
        case 2:
            return 258;
        default:
            return otherwise;
    }
}

uint16_t ProcessModeOfColorMode(std::string_view colorMode) {
    // No listed mode has code 0, so it can mark an unknown text: "B&W" gives 1, "Vivid" 0 and
    // "Foo" 65535.
    const uint16_t code = CodeOf(ColorModes, colorMode, 0);
    return code == 0 ? 65535 : code == 2;
}
