/*
 * Checks how the facts of a picture get from a file's tags into the engine's adjustment record.
 * Tagged files are built in memory, passed through fillAdjustParamFromFileInfo, and the resulting
 * fields compared. Older files carry texts that have to be parsed, newer ones typed EXIF and maker
 * note values, and multi-frame files keep theirs in the first frame. Values that are absent or
 * unusable end up as fixed marks.
 */
#include "VRF_ReadLib/cross/RecordFacts.h"

#include <gtest/gtest.h>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;

constexpr uint32_t Older = 0x20003, Newer = 0x40000;

tagAdjustmentParameters Facts(const ImageFileInfo& file) {
    tagAdjustmentParameters record;
    // The 9 is an arbitrary header word that must come out again in uiImageHeaderWord2.
    fillAdjustParamFromFileInfo(file, 9, record);
    return record;
}

std::string Text(tagRATIONAL value) {
    // Nothing is reduced, so 350/10 and 35/1 count as different: the tests check the denominator
    // as well as the value.
    return std::to_string(value.uiNumerator) + "/" + std::to_string(value.uiDenominator);
}
std::string Text(tagSRATIONAL value) {
    return std::to_string(value.iNumerator) + "/" + std::to_string(value.iDenominator);
}

TEST(RecordFacts, PropertiesOfOlderFilesAreTexts) {
    // Each field has its own denominator. Exposure times become reduced fractions, so 2.5 gives
    // 5/2, and a decimal comma is accepted. Focal lengths and biases are cut to tenths, 35.55 to
    // 355/10 and -0.75 to -7/10, and ExposureNet to hundredths. A number too large stops at
    // 2147483647. Text that is no number gives 0/1 for an exposure time but -1/-1 for ExposureNet.
    struct {
        uint32_t tag;
        const char* text;
        std::string (*field)(const tagAdjustmentParameters&);
        const char* expected;
    } const cases[] = {
        {Property + Tag::ShutterSetting, "1/250", [](auto& record) { return Text(record.rExposureTime); }, "1/250"},
        {Property + Tag::ExposureTime, "2.5", [](auto& record) { return Text(record.rExposureTime); }, "5/2"},
        {Property + Tag::ExposureTime, "0,004", [](auto& record) { return Text(record.rExposureTime); }, "1/250"},
        {Property + Tag::ExposureTime, "30.000000000000", [](auto& record) { return Text(record.rExposureTime); },
         "30/1"},
        {Property + Tag::ExposureTime, "Bulb", [](auto& record) { return Text(record.rExposureTime); }, "0/1"},
        {Property + Tag::FocalLength, "35", [](auto& record) { return Text(record.rFocalLength); }, "350/10"},
        {Property + Tag::FocalLength, "35.55", [](auto& record) { return Text(record.rFocalLength); }, "355/10"},
        {Property + Tag::FocalLength, "355/10", [](auto& record) { return Text(record.rFocalLength); }, "355/10"},
        {Property + Tag::FNumber, "2.8", [](auto& record) { return Text(record.rFNumber); }, "280000/100000"},
        {Property + Tag::ExposureBias, "-0.75", [](auto& record) { return Text(record.srExposureBias); }, "-7/10"},
        {Property + Tag::FlashExposureBias, "99999999999",
         [](auto& record) { return Text(record.srFlashExposureBias); }, "2147483647/10"},
        {Property + Tag::ExposureNet, "1.239", [](auto& record) { return Text(record.srExposureNet); }, "123/100"},
        {Property + Tag::ExposureNet, "unknown", [](auto& record) { return Text(record.srExposureNet); }, "-1/-1"},
        {Property + Tag::ExposureUsed, "4000", [](auto& record) { return Text(record.srCaptureExposure); }, "4000/1"},
    };
    for (const auto& [tag, text, field, expected] : cases) {
        EXPECT_EQ(field(Facts(TaggedFile(Older).Set(tag, text))), expected) << text;
    }
}

TEST(RecordFacts, ExifIsTakenAsItStands) {
    TaggedFile file(Newer, ProcessVersion(3, 1, 3, 0));
    file.rawDataFormat = 37;
    file.Set(Exif + Tag::ExposureTime, 1, 250)
        .Set(Exif + Tag::FNumber, 28, 10)
        .Set(Exif + Tag::FocalLength, 50, 1)
        .Set(Exif + Tag::SubjectDistance, 3, 0);
    file.SetSigned(Exif + Tag::ExposureBias, -1, 3)
        .SetSigned(MakerNote + Tag::FlashExposureBias, 1, 0)
        .SetSigned(MakerNote + Tag::ExposureNet, 7, 2);
    file.Set(Exif + Tag::IsoSpeed, uint16_t{400}).Set(Rotation, uint32_t{90}).Set(MakerNote + Tag::Resolution, "HI");
    file.Set(MakerNote + Tag::FocusMode, "AUTOSELECT")
        .Set(MakerNote + Tag::Burst, "12")
        .Set(Exif + Tag::ImageUniqueId, "name of the picture");
    const tagAdjustmentParameters record = Facts(file);
    EXPECT_EQ(Text(record.rExposureTime), "1/250");
    EXPECT_EQ(Text(record.rFNumber), "28/10");
    EXPECT_EQ(Text(record.rFocalLength), "50/1");
    // A denominator of 0 is not passed on: the distance becomes 0/1 and the flash bias 0/10,
    // whatever the numerator was.
    EXPECT_EQ(Text(record.rSubjectDistance), "0/1");
    EXPECT_EQ(Text(record.srExposureBias), "-1/3");
    EXPECT_EQ(Text(record.srFlashExposureBias), "0/10");
    EXPECT_EQ(Text(record.srExposureNet), "7/2");
    // None of the tags set above holds 4/1, so this value is derived and not copied.
    EXPECT_EQ(Text(record.srCaptureExposure), "4/1");
    EXPECT_EQ(record.uiIsoSpeed, 400u);
    // A rotation of 90 degrees is orientation 6 in EXIF terms.
    EXPECT_EQ(record.usOrientation, 6);
    EXPECT_EQ(record.uiImageSizeMode, 1u);
    EXPECT_EQ(record.uiFocusMode, 4u);
    EXPECT_EQ(record.usBurstIndex, 12);
    EXPECT_EQ(record.usCameraType, 23);
    EXPECT_EQ(record.ullProcessVersion, ProcessVersion(3, 1, 3, 0));
    EXPECT_EQ(record.uiImageHeaderWord2, 9u);
    EXPECT_EQ(ImageUniqueId(file), "name of the picture");
}

TEST(RecordFacts, MultiFrameFileHasThoseOfItsFirstFrame) {
    TaggedFile frame(Newer, ProcessVersion(4, 0, 1, 0)), whole(Newer);
    frame.rawDataFormat = 41;
    frame.Set(Exif + Tag::IsoSpeed, uint16_t{400}).Set(Exif + Tag::ColorSpace, uint16_t{1});
    frame.Set(Exif + Tag::ImageUniqueId, "first").SetSigned(Setting + 3, 7, 10);
    whole.header.fileType = EmFileType::VRI;
    // The frame is copied here, so its tags have to be complete by now. The whole file has none of
    // its own, which means that values found below come from the frame.
    whole.frames = {frame, TaggedFile()};
    tagAdjustmentParameters record = Facts(whole);
    EXPECT_EQ(record.uiIsoSpeed, 400u);
    EXPECT_EQ(record.ullProcessVersion, ProcessVersion(4, 0, 1, 0));
    EXPECT_EQ(record.uiColorSpace, 0u);  // nobody asks these files for one
    EXPECT_EQ(ImageUniqueId(whole), "first");

    fillAdjustParamDefault(whole, record);
    EXPECT_EQ(record.usCroppedReadout, 1);
    // Works on the record that the two calls before have filled, and must look into the first
    // frame as well, where the setting of 7/10 is.
    fillAdjustParamFromExtHeader(whole, {}, record);
    EXPECT_EQ(Text(record.srColorExposure), "7/10");
}

TEST(RecordFacts, FlashFiredWhenItsLowestBitIsSet) {
    // The other bits must not count: 16 has bit 0 clear and means no flash, while 25 = 16 + 8 + 1
    // means fired. The tag may be stored signed or unsigned.
    for (uint16_t flash : {0, 1, 16, 25}) {
        EXPECT_EQ(Facts(TaggedFile().Set(Exif + Tag::Flash, flash)).bFlashFired, flash % 2) << flash;
        EXPECT_EQ(Facts(TaggedFile().Set(Exif + Tag::Flash, static_cast<int16_t>(flash))).bFlashFired, flash % 2);
    }
    EXPECT_EQ(Facts(TaggedFile(Older).Set(Property + Tag::Flash, "OFF")).bFlashFired, 0);
    EXPECT_EQ(Facts(TaggedFile(Older).Set(Property + Tag::Flash, "FILL")).bFlashFired, 1);
}

TEST(RecordFacts, UnknownValuesSaySo) {
    const TaggedFile file;
    // The marks differ by field: 0/1, -1/-1, -1/1 or 65535. Code that reads the record cannot test
    // for a single unknown value.
    const tagAdjustmentParameters record = Facts(file);
    EXPECT_EQ(Text(record.rExposureTime), "0/1");
    EXPECT_EQ(Text(record.srExposureNet), "-1/-1");
    EXPECT_EQ(Text(record.srCaptureExposure), "-1/1");
    EXPECT_EQ(record.usBurstIndex, 65535);
    EXPECT_EQ(record.uiFocusMode, 0u);
    EXPECT_EQ(record.usOrientation, 1);
    EXPECT_EQ(ImageUniqueId(file), "");
    // Zero bytes are left out and do not end the text, so the b behind one is kept.
    EXPECT_EQ(ImageUniqueId(TaggedFile().Set(UniqueIdentifier, std::vector<uint8_t>{'a', 0, 'b'})), "ab");
}

}  // namespace
