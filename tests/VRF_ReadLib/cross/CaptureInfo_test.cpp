/*
 * Checks the capture facts that getCaptureInfo reads from a file's tags, and the fill light an
 * adjustment starts with. Exposure time and focal length become texts, other facts become codes or
 * numbers. The fill light is an integer in tenths whose source depends on the base setting, the
 * file version and whether the capture is monochrome.
 */
#include "VRF_ReadLib/cross/CaptureInfo.h"

#include <gtest/gtest.h>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;

TEST(CaptureInfo, TimesAndLengthsReadAsPhotographersWriteThem) {
    // The member pointer selects the text that a case looks at. Times such as 1/250 stay
    // fractions, longer ones turn into decimals, so 5/10 reads 0.5. A zero denominator leaves the
    // text empty, and 4000000000 shows that values beyond a signed 32 bit integer survive.
    struct {
        uint32_t tag, numerator, denominator;
        std::string tCaptureInfo::*text;
        const char* expected;
    } const cases[] = {
        {Exif + 0x829A, 1, 250, &tCaptureInfo::exposureTime, "1/250"},
        {Exif + 0x829A, 5, 10, &tCaptureInfo::exposureTime, "0.5"},
        {Exif + 0x829A, 3, 10, &tCaptureInfo::exposureTime, "0.3"},
        {Exif + 0x829A, 2, 1, &tCaptureInfo::exposureTime, "2"},
        {Exif + 0x829A, 25, 10, &tCaptureInfo::exposureTime, "2.5"},
        {Exif + 0x829A, 4000000000, 1, &tCaptureInfo::exposureTime, "4000000000"},
        {Exif + 0x829A, 1, 0, &tCaptureInfo::exposureTime, ""},
        {Exif + 0x920A, 70, 1, &tCaptureInfo::focalLength, "70"},
        {Exif + 0x920A, 49, 2, &tCaptureInfo::focalLength, "24.5"},
        {Exif + 0x920A, 49, 0, &tCaptureInfo::focalLength, ""},
    };
    for (const auto& [tag, numerator, denominator, text, expected] : cases) {
        const TaggedFile file = TaggedFile().Set(tag, numerator, denominator);
        EXPECT_EQ(getCaptureInfo(file).*text, expected) << numerator << "/" << denominator;
    }
}

TEST(CaptureInfo, TellsWhatTheFileKnows) {
    TaggedFile file;
    file.Set(Exif + 0x9003, "2026:12:24 18:30:00").Set(Exif + 0x829D, 28, 10).Set(MakerNote + 8, "M");
    file.Set(MakerNote + 4, "HI").Set(MakerNote + 0x58, "Daylight").Set(MakerNote + 0x59, "Vivid");
    // This is 1572864 bytes, or 1.5 times 1024 * 1024. The result is exact in a float, so it can
    // be compared directly.
    file.fileSize = 3 << 19;
    tCaptureInfo info = getCaptureInfo(file);
    EXPECT_EQ(info.dateTime, "2026:12:24 18:30:00");
    EXPECT_FLOAT_EQ(info.fNumber, 2.8f);
    EXPECT_EQ(info.exposureMode, 4);
    EXPECT_EQ(info.resolution, "HI");
    EXPECT_EQ(info.fileSize, 1.5f);
    EXPECT_EQ(info.whiteBalance, 3);
    EXPECT_EQ(info.colorMode, 4);

    // A monochrome color mode overrides the Daylight text, which is still in the file.
    file.Set(MakerNote + 0x59, "Monochrome");
    EXPECT_EQ(getCaptureInfo(file).whiteBalance, 12);
    EXPECT_EQ(getColorSpace(file), "Unknown");
}

TEST(CaptureInfo, FillLightStartsWhereTheBaseSettingHasIt) {
    TaggedFile older(0x20003);
    // A monochrome capture takes its own value, 1.25, cut to 12 tenths. The saved base reads the
    // other one, -0.7, even then.
    older.Set(ColorModeLabel, "Monochrome").Set(OldSetting + 0x23, 1.25f).Set(OldSetting + 0x0A, -0.7f);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_CAPTURE), 12);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_SAVED), -7);
    older.Set(ColorModeLabel, "Standard");
    EXPECT_EQ(getInitialFillLight(older, E_BASE_CAPTURE), -7);
    EXPECT_EQ(getInitialFillLight(older, E_BASE_DEFAULT), 0);

    // The result is cut towards zero and held at 1000000000. INT32_MIN over -1 would overflow a 32
    // bit division, and a zero denominator gives 0.
    struct {
        int32_t numerator, denominator;
        int expected;
    } const cases[] = {{-7, 10, -7}, {5, 4, 12}, {1, 0, 0}, {INT32_MIN, -1, 1000000000}, {INT32_MAX, 1, 1000000000}};
    for (const auto& [numerator, denominator, expected] : cases) {
        TaggedFile newer;
        newer.SetSigned(Setting + 9, numerator, denominator);
        newer.SetSigned(Saved1 + 9, numerator, denominator);
        EXPECT_EQ(getInitialFillLight(newer, E_BASE_CAPTURE), expected);
        EXPECT_EQ(getInitialFillLight(newer, E_BASE_SAVED), expected);
    }
    TaggedFile monochrome;
    // In newer files color mode code 2 marks monochrome, and the fill light then comes from
    // setting 0x16 instead of 9.
    monochrome.Set(Setting + 2, uint8_t{2}).SetSigned(Setting + 0x16, 3, 10);
    EXPECT_EQ(getInitialFillLight(monochrome, E_BASE_CAPTURE), 3);
}

}  // namespace
