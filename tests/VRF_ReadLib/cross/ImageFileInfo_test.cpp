/*
 * Fills in ImageFileInfo and DirectorySection objects by hand, with no file read, and compares
 * what they answer. A process version follows from header version, camera model and firmware; a
 * file version may come from the first frame; a directory is searched for its picture sections;
 * the maker is judged from a tag or a property. The tests share no state.
 */
#include "VRF_ReadLib/cross/ImageFileInfo.h"

#include <gtest/gtest.h>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "interface/EngineInterface.h"

namespace {

constexpr uint64_t None = ClassImageProcessingConst::NoProcessVersion;

TEST(ImageFileInfo, OldFilesGetTheirProcessVersionFromModelAndFirmware) {
    struct Case {
        uint32_t version;
        int model;
        const char* firmware;
        uint64_t processVersion;
    };
    for (const Case& c : {
             Case{0x20001, 0, "", None},
             {0x20002, 0, "", 0},
             {0x20002, 4, "", ProcessVersion(1, 1, 1, 0)},
             {0x20002, 8, "", None},
             {0x20003, 8, "", ProcessVersion(1, 2, 0, 0)},
             {0x20003, 7, "", ProcessVersion(1, 3, 2, 0)},
             {0x20003, 10, "0.47", ProcessVersion(2, 0, 0, 0)},
             {0x20003, 10, "none", ProcessVersion(2, 0, 0, 0)},
             {0x20003, 10, "", ProcessVersion(2, 0, 1, 0)},
             {0x30000, 10, "1.03.9", ProcessVersion(2, 0, 1, 0)},
             {0x30000, 10, "1.04", ProcessVersion(2, 0, 2, 0)},
             {0x30000, 11, "", ProcessVersion(2, 0, 2, 0)},
             {0x30000, 13, "1.00", ProcessVersion(2, 1, 0, 0)},
             {0x30000, 13, "1.01", ProcessVersion(2, 1, 1, 0)},
             {0x30001, 10, "1.04", ProcessVersion(2, 0, 0, 0)},
             {0x30001, 14, "1.04", ProcessVersion(2, 1, 0, 0)},
             {0x30001, 9, "1.04", None},
         }) {
        ImageFileInfo info;
        info.header.fileType = EmFileType::VRF;
        info.header.version = c.version;
        info.tags.setTagValue(EmTagID::Property + Tag::Model, std::string(OLD_CAMERA_MODELS[c.model]));
        info.tags.setTagValue(EmTagID::MakerNote + Tag::Firmware, std::string(c.firmware));
        EXPECT_EQ(info.checkVRFFileVersion(), c.processVersion) << c.version << " " << c.model << " " << c.firmware;
    }
}

TEST(ImageFileInfo, FirstFrameTellsTheVersionOfAMultiFrameFile) {
    ImageFileInfo info;
    info.header.version = 0x40000;
    info.header.processVersion = ProcessVersion(4, 0, 1, 0);
    info.header.fileType = EmFileType::VRI;
    EXPECT_EQ(info.fileVersion(), 0x40000u);
    info.frames.resize(2);
    info.frames[0].header.version = 0x40001;
    // The frame's header wins only for a VRI that has frames; turned into a VRF, the same object
    // answers with its own header again.
    EXPECT_EQ(info.fileVersion(), 0x40001u);
    EXPECT_EQ(info.checkVRFFileVersion(), ProcessVersion(4, 0, 1, 0));
    info.header.fileType = EmFileType::VRF;
    EXPECT_EQ(info.fileVersion(), 0x40000u);
}

TEST(ImageFileInfo, DirectoryKnowsItsPictures) {
    // firstIma2 counts from 1. Without a picture it is the number of entries, so CAMF and PROP
    // give 2; an IMAG ahead of the first IMA2 gives -1.
    struct {
        std::vector<const char*> kinds;
        int pictures, firstIma2;
    } const cases[] = {
        {{}, 0, 0},
        {{"CAMF", "PROP"}, 0, 2},
        {{"IMA2", "IMA2", "CAMF", "PROP"}, 2, 1},
        {{"PROP", "IMA2", "IMAG"}, 2, 2},
        {{"PROP", "IMAG", "IMA2"}, 2, -1},
    };
    for (const auto& [kinds, pictures, firstIma2] : cases) {
        DirectorySection directory;
        for (const char* kind : kinds) directory.entries.push_back({0, 0, kind});
        EXPECT_EQ(directory.countIma2(), pictures) << kinds.size();
        EXPECT_EQ(directory.findFirstIMA2(), firstIma2) << kinds.size();
    }
}

TEST(ImageFileInfo, MakeDecidesBeforeTheProperties) {
    ImageFileInfo info;
    uint32_t markBits = 0;
    info.tags.setTagValue(EmTagID::MarkBits, uint32_t{2});
    // The tag is there, but without a known maker its value is not handed out.
    EXPECT_FALSE(info.getFileTagMarkValue(markBits));
    info.properties = {{"CAMMANUF", "KESTA"}};
    EXPECT_TRUE(info.getFileTagMarkValue(markBits));
    EXPECT_EQ(markBits, 2u);
    // The Make tag outranks the property, which still holds the accepted name; a longer name does
    // not match.
    info.tags.setTagValue(EmTagID::Ifd0 + Tag::Make, std::string("KESTA CORP"));
    EXPECT_FALSE(info.checkMaker());
}

}  // namespace
