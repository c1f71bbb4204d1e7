/*
 * Checks the facts a dialog shows about a capture and the fill light it starts with.
 * getCaptureInfo collects texts, codes and numbers from the tags of a TaggedFile, and
 * getInitialFillLight picks one stored setting and returns it in whole tenths. Files of version
 * 0x20003 store that setting as a float, newer ones as a signed ratio.
 */
#include "VRF_ReadLib/cross/DialogFacts.h"

#include <gtest/gtest.h>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;

TEST(DialogFacts, TimesAndLengthsReadAsPhotographersWriteThem) {
    // A case writes one ratio and reads one text through the member pointer. Whole results lose
    // their decimals, so 2/1 reads 2 and 70/1 reads 70, while 49/2 reads 24.5. Dividing by zero is
    // avoided by leaving the text empty.
    struct {
        uint32_t tag, numerator, denominator;
        std::string tCaptureInfo::*text;
        const char* expected;
    } const cases[] = {
        {Exif + Tag::ExposureTime, 1, 250, &tCaptureInfo::exposureTime, "1/250"},
        {Exif + Tag::ExposureTime, 5, 10, &tCaptureInfo::exposureTime, "0.5"},
        {Exif + Tag::ExposureTime, 3, 10, &tCaptureInfo::exposureTime, "0.3"},
        {Exif + Tag::ExposureTime, 2, 1, &tCaptureInfo::exposureTime, "2"},
        {Exif + Tag::ExposureTime, 25, 10, &tCaptureInfo::exposureTime, "2.5"},
        {Exif + Tag::ExposureTime, 4000000000, 1, &tCaptureInfo::exposureTime, "4000000000"},
        {Exif + Tag::ExposureTime, 1, 0, &tCaptureInfo::exposureTime, ""},
        {Exif + Tag::FocalLength, 70, 1, &tCaptureInfo::focalLength, "70"},
        {Exif + Tag::FocalLength, 49, 2, &tCaptureInfo::focalLength, "24.5"},
        {Exif + Tag::FocalLength, 49, 0, &tCaptureInfo::focalLength, ""},
    };
    for (const auto& [tag, numerator, denominator, text, expected] : cases) {
        const TaggedFile file = TaggedFile().Set(tag, numerator, denominator);
        EXPECT_EQ(getCaptureInfo(file).*text, expected) << numerator << "/" << denominator;
    }
}

TEST(DialogFacts, TellsWhatTheFileKnows) {
    TaggedFile file;
    file.Set(Exif + Tag::DateTime, "2026:12:24 18:30:00")
        .Set(Exif + Tag::FNumber, 28, 10)
        .Set(MakerNote + Tag::ExposureMode, "M");
    file.Set(MakerNote + Tag::Resolution, "HI")
        .Set(MakerNote + Tag::WhiteBalance, "Daylight")
        .Set(MakerNote + Tag::ColorMode, "Vivid");
    // 3 << 19 bytes are one and a half times 2^20, hence the 1.5 below.
    file.fileSize = 3 << 19;
    tCaptureInfo info = getCaptureInfo(file);
    EXPECT_EQ(info.dateTime, "2026:12:24 18:30:00");
    EXPECT_FLOAT_EQ(info.fNumber, 2.8f);
    EXPECT_EQ(info.exposureMode, 4);
    EXPECT_EQ(info.resolution, "HI");
    EXPECT_EQ(info.fileSize, 1.5f);
    EXPECT_EQ(info.whiteBalance, 3);
    EXPECT_EQ(info.colorMode, 4);

    // Now the white balance is 12 although its own text has not changed, so the color mode is
    // looked at first.
    file.Set(MakerNote + Tag::ColorMode, "Monochrome");
    EXPECT_EQ(getCaptureInfo(file).whiteBalance, 12);
    // No color space tag was set in this file.
    EXPECT_EQ(getColorSpace(file), "Unknown");
}

TEST(DialogFacts, FillLightStartsWhereTheBaseSettingHasIt) {
    TaggedFile older(0x20003);
    // Both fill lights are present, so the answers show which was chosen: 1.25 gives 12 for the
    // monochrome capture, and -0.7 gives -7 for the saved base.
    older.Set(ColorModeLabel, "Monochrome").Set(OldSetting + 0x23, 1.25f).Set(OldSetting + 0x0A, -0.7f);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_CAPTURE), 12);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_SAVED), -7);
    // With a colour mode, the capture reads the same value as the saved base; the default base
    // ignores the file and gives 0.
    older.Set(ColorModeLabel, "Standard");
    EXPECT_EQ(getInitialFillLight(older, E_BASE_CAPTURE), -7);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_DEFAULT), 0);

    // 5/4 is 12.5 tenths and loses its half. The two extreme cases end at the upper limit of
    // 1000000000, including INT32_MIN over -1, whose quotient does not fit 32 bits.
    struct {
        int32_t numerator, denominator;
        int expected;
    } const cases[] = {{-7, 10, -7}, {5, 4, 12}, {1, 0, 0}, {INT32_MIN, -1, 1000000000}, {INT32_MAX, 1, 1000000000}};
    for (const auto& [numerator, denominator, expected] : cases) {
        TaggedFile newer;
        // The same ratio goes into the capture's settings and the saved ones, so both bases must
        // agree.
        newer.SetSigned(Setting + 9, numerator, denominator);
        newer.SetSigned(Saved1 + 9, numerator, denominator);
        EXPECT_EQ(getInitialFillLight(newer, E_BASE_CAPTURE), expected);
        EXPECT_EQ(getInitialFillLight(newer, E_BASE_SAVED), expected);
    }
    TaggedFile monochrome;
    // Code 2 stands for monochrome, so the capture's fill light is taken from setting 0x16: 3/10
    // gives 3.
    monochrome.Set(ColorModeSetting, uint8_t{2}).SetSigned(Setting + 0x16, 3, 10);
    EXPECT_EQ(getInitialFillLight(monochrome, E_BASE_CAPTURE), 3);
}

}  // namespace
