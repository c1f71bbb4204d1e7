#include "VRF_ReadLib/cross/CameraCodes.h"

#include <gtest/gtest.h>

#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;

constexpr uint32_t Tag = Property + 0x58;

TEST(CameraCodes, TextsOfOlderFilesBecomeCodes) {
    struct {
        const char* text;
        int whiteBalance, whiteBalanceDisp, colorMode;
    } const cases[] = {
        {"Auto", 1, 1, 3},        {"Daylight", 2, 3, 3},     {"Cloudy", 4, 6, 3},     {"Custom2", 0, 11, 3},
        {"ColorTemp", 11, 14, 3}, {"Monochrome", 9, 12, 2},  {"auto", 0, 0, 3},       {"NORMAL", 0, 0, 3},
        {"Sepia", 0, 0, 1},       {"ForestGreen", 0, 0, 10}, {"Cinematic", 0, 0, 12},
    };
    for (const auto& [text, whiteBalance, whiteBalanceDisp, colorMode] : cases) {
        const TaggedFile file = TaggedFile(0x20003).Set(Tag, text);
        EXPECT_EQ(getWhiteBalance(file, Tag), whiteBalance) << text;
        EXPECT_EQ(getWhiteBalanceDisp(file, Tag), whiteBalanceDisp) << text;
        EXPECT_EQ(getColorMode(file, Tag), colorMode) << text;
        EXPECT_EQ(getColorModeDisp(file, Tag), colorMode) << text;
    }
    const TaggedFile nothing(0x20003);
    EXPECT_EQ(getWhiteBalance(nothing, Tag), 0);
    EXPECT_EQ(getColorMode(nothing, Tag), 0);
}

TEST(CameraCodes, NewerFilesHoldTheCodesThemselves) {
    TaggedFile file;
    file.Set(Tag, "Auto").Set(Setting + 1, uint8_t{8}).Set(Setting + 2, uint8_t{5});
    EXPECT_EQ(getWhiteBalance(file, Tag), 8);
    EXPECT_EQ(getColorMode(file, Tag), 5);
    EXPECT_EQ(getWhiteBalanceDisp(file, Tag), 1);
}

TEST(CameraCodes, ColorSpaceComesFromTwoTags) {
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
        const TaggedFile file = TaggedFile().Set(Exif + 0xA001, exif).Set(MakerNote + 0x0B, camera);
        EXPECT_EQ(getColorSpaceFromTag(file), code) << exif << camera;
        EXPECT_EQ(getColorSpacePhoto(file, 77), photo) << exif << camera;
    }
}

}  // namespace
