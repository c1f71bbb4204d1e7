/*
 * Checks how a file's texts and numbers become codes for white balance, color mode, color space
 * and sensor type. Older files are read by looking up texts, newer ones by taking stored codes,
 * though the white balance for display still follows the text. Cases are written into a TaggedFile
 * and read back through the functions under test.
 */
#include "VRF_ReadLib/cross/CameraCodes.h"

#include <gtest/gtest.h>

#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;

constexpr uint32_t TextTag = Property + Tag::WhiteBalance;

TEST(CameraCodes, TextsOfOlderFilesBecomeCodes) {
    // One text goes through all four functions. White balance answers 0 for a text it does not
    // know, and case matters: "Auto" gives 1, "auto" gives 0. Color mode falls back to 3 instead.
    // The display codes are numbered differently, so Daylight is 2 in one and 3 in the other.
    struct {
        const char* text;
        int whiteBalance, whiteBalanceDisp, colorMode;
    } const cases[] = {
        {"Auto", 1, 1, 3},        {"Daylight", 2, 3, 3},     {"Cloudy", 4, 6, 3},     {"Custom2", 0, 11, 3},
        {"ColorTemp", 11, 14, 3}, {"Monochrome", 9, 12, 2},  {"auto", 0, 0, 3},       {"NORMAL", 0, 0, 3},
        {"Sepia", 0, 0, 1},       {"ForestGreen", 0, 0, 10}, {"Cinematic", 0, 0, 12},
    };
    for (const auto& [text, whiteBalance, whiteBalanceDisp, colorMode] : cases) {
        const TaggedFile file = TaggedFile(0x20003).Set(TextTag, text);
        EXPECT_EQ(getWhiteBalance(file, TextTag), whiteBalance) << text;
        EXPECT_EQ(getWhiteBalanceDisp(file, TextTag), whiteBalanceDisp) << text;
        EXPECT_EQ(getColorMode(file, TextTag), colorMode) << text;
        EXPECT_EQ(getColorModeDisp(file, TextTag), colorMode) << text;
    }
    // Without any text the color mode is 0, not the 3 of an unknown text.
    const TaggedFile nothing(0x20003);
    EXPECT_EQ(getWhiteBalance(nothing, TextTag), 0);
    EXPECT_EQ(getColorMode(nothing, TextTag), 0);
}

TEST(CameraCodes, NewerFilesHoldTheCodesThemselves) {
    TaggedFile file;
    // Text and codes contradict each other, which shows the source of each answer.
    file.Set(TextTag, "Auto").Set(WhiteBalanceSetting, uint8_t{8}).Set(ColorModeSetting, uint8_t{5});
    EXPECT_EQ(getWhiteBalance(file, TextTag), 8);
    EXPECT_EQ(getColorMode(file, TextTag), 5);
    EXPECT_EQ(getWhiteBalanceDisp(file, TextTag), 1);
}

TEST(CameraCodes, ColorSpaceComesFromTwoTags) {
    // The Exif value decides first: "1" wins whatever the camera's name says, and "65535" defers
    // to that name, with 1 for an empty or unknown one. An empty Exif value gives code 0. The
    // second function returns its argument, here 77, for codes 5 and 0.
    struct {
        const char* exif;
        const char* camera;
        int code;
        uint32_t photo;
    } const cases[] = {
        {"1", "AdobeRGB(1998)", 1, 1}, {"65535", "AdobeRGB(1998)", 2, 258},
        {"65535", "ROMM RGB", 5, 77},  {"65535", "", 1, 1},
        {"65535", "other", 1, 1},      {"", "AdobeRGB(1998)", 0, 77},
    };
    for (const auto& [exif, camera, code, photo] : cases) {
        const TaggedFile file =
            TaggedFile().Set(Exif + Tag::ColorSpace, exif).Set(MakerNote + Tag::NamedColorSpace, camera);
        EXPECT_EQ(getColorSpaceFromTag(file), code) << exif << camera;
        EXPECT_EQ(getColorSpacePhoto(file, 77), photo) << exif << camera;
    }
}

TEST(CameraCodes, SensorFollowsFromDataFormatOrName) {
    struct {
        uint32_t version;
        uint64_t processVersion;
        uint32_t format;
        const char* sensor;
        int type;
    } const cases[] = {
        {0x40000, ProcessVersion(3, 0, 0, 0), 31, "", 23},
        {0x40000, ProcessVersion(3, 0, 0, 1), 31, "", 0},
        {0x40000, ProcessVersion(3, 0, 0, 0), 36, "", 22},
        {0x40000, ProcessVersion(3, 1, 3, 0), 38, "", 23},
        {0x40000, ProcessVersion(4, 0, 1, 0), 42, "", 24},
        {0x20003, 0, 30, "F9", 9},
        {0x20003, 0, 30, "X9", 0},
    };
    for (const auto& [version, processVersion, format, sensor, type] : cases) {
        TaggedFile file(version, processVersion);
        file.rawDataFormat = format;
        EXPECT_EQ(CameraType(file.Set(MakerNote + Tag::Sensor, sensor)), type) << format << sensor;
    }
}

}  // namespace
