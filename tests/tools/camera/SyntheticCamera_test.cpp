/*
 * Writes files with SyntheticCamera and reads them back through FileIOManager, so that writer and
 * reader check each other. The fixture's Read does the round trip through a temporary folder and
 * returns the file information; the tests then compare pixels, calibration data, tags and versions
 * with what the camera was given. Camera fields have to be set before Read, since that is where
 * the file is written.
 */
#include "tools/camera/SyntheticCamera.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "VRF_ReadLib/cross/FileIOManager.h"
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"
#include "interface/EngineInterface.h"
#include "tests/kit/TempFolder.h"

namespace {

// Members are initialised in the order they are declared, so status has to stand before manager,
// which is given it.
struct SyntheticCameraFiles : testing::Test {
    // As the plug-in sees the file.
    ImageFileInfo Read(const SyntheticCamera& camera, const RawFrame& frame, EmReturn expected) {
        const std::vector<uint8_t> file = camera.Write(frame);
        // The stream is a temporary and closes at the end of this statement, so the file is
        // complete before it is read.
        std::ofstream(folder.Path("a.vrf")).write(reinterpret_cast<const char*>(file.data()), file.size());
        ImageFileInfo info;
        // An EXPECT, because ASSERT cannot be used in a function that returns a value.
        EXPECT_EQ(manager.readFileInfo(folder.Path("a.vrf"), info), expected);
        return info;
    }
    static std::string Text(const ImageFileInfo& info, uint32_t tag) {
        std::string text;
        EXPECT_EQ(info.tags.getTagValue(tag, text), EmOk) << std::hex << tag;
        return text;
    }
    TempFolder folder;
    int status;
    FileIOManager manager{PRODUCT_DIR "/", status};
};

TEST_F(SyntheticCameraFiles, GiveBackWhatTheCameraSaw) {
    using enum SyntheticCamera::Frame;
    struct {
        uint32_t format;
        SyntheticCamera::Frame size;
        bool low;
        uint32_t calibrationCoding;
    } const cases[] = {{35, Real, false, 5}, {35, Tiny, true, 5}, {37, Tiny, false, 5}, {37, Tiny, true, 4},
                       {39, Tiny, false, 4}, {39, Tiny, true, 2}, {41, Tiny, false, 2}, {41, Tiny, true, 5}};
    for (const auto& [format, size, low, calibrationCoding] : cases) {
        SyntheticCamera camera(format, size, low);
        camera.calibrationCoding = calibrationCoding;
        // The three channels follow x, y and their product, so swapped channels, mirrored axes or
        // shifted pixels would change the values.
        const RawFrame frame = camera.Expose([](float x, float y) { return Light{x, y, x * y}; }, 2);
        // The answer expected here is EmNotFound, yet the information filled in must still be
        // enough for readRawImage.
        ImageFileInfo info = Read(camera, frame, EmNotFound);
        const std::vector<float> pixels = DecodedPixels(frame);
        std::vector<uint8_t> image(pixels.size() * sizeof(float)), work(info.fileSize);
        RawImageInfo raw;
        ASSERT_EQ(manager.readRawImage(info, "", image, work, raw), 0);
        // The sizes must agree before memcmp runs over raw.size bytes of both buffers.
        ASSERT_EQ(raw.size, image.size()) << format << low;
        EXPECT_EQ(std::memcmp(image.data(), pixels.data(), raw.size), 0) << format << low;
        const std::vector<uint8_t> calibration = camera.CalibrationData();
        EXPECT_EQ(std::memcmp(raw.calibrationData.data(), calibration.data(), calibration.size()), 0) << format << low;
    }
}

TEST_F(SyntheticCameraFiles, TellWhatTheCameraWasSetTo) {
    // The file and its preview get their byte orders separately, which gives four combinations,
    // two of them mixed.
    for (std::endian order : {std::endian::little, std::endian::big})
        for (std::endian previewOrder : {std::endian::little, std::endian::big}) {
            SyntheticCamera camera(39);
            camera.header.byteOrder = order;
            camera.previewByteOrder = previewOrder;
            camera.header.rotation = 270;
            camera.header.captureSettings = {{3, 10, {-7, 10}}, TextTag(2, "a longer text")};
            // The middle directory is left empty on purpose: the text in the third must still be
            // found under Saved3 and not move up.
            camera.savedAdjustments = {{{{9, 10, {12, 10}}}, {}, {TextTag(1, "last directory")}}};
            const ImageFileInfo info = Read(camera, camera.Expose(FlatScene()), EmOk);
            EXPECT_EQ(info.checkVRFFileVersion(), ProcessVersion(4, 0, 1, 0));
            EXPECT_TRUE(info.checkMaker());
            EXPECT_EQ(info.header.width, 896u);
            EXPECT_EQ(info.header.rotation, 270u);
            EXPECT_EQ(info.makerNoteVersion, 0x0300);
            EXPECT_EQ(Text(info, EmTagID::Exif + Tag::DateTime), "2024:06:21 12:00:00");
            EXPECT_EQ(Text(info, EmTagID::MakerNote + Tag::Resolution), "HI");
            EXPECT_EQ(Text(info, EmTagID::Setting + 2), "a longer text");
            EXPECT_EQ(Text(info, EmTagID::Saved3 + 1), "last directory");
            // A fraction comes back as two integers, numerator and denominator, and the -7 shows
            // that the sign is kept.
            for (auto [tag, numerator] : {std::pair{EmTagID::Setting + 3, -7}, {EmTagID::Saved1 + 9, 12}}) {
                std::vector<int32_t> value;
                EXPECT_EQ(info.tags.getTagValue(tag, value), EmOk);
                EXPECT_EQ(value, (std::vector<int32_t>{numerator, 10}));
            }
        }
}

TEST_F(SyntheticCameraFiles, NameTheCameraInOldContainers) {
    // All bits set is the answer expected for containers whose version does not lead to a process
    // version, here 0x20001 and 0x20002.
    constexpr uint64_t none = ~uint64_t{0}, first = ProcessVersion(2, 1, 0, 0), second = ProcessVersion(2, 1, 1, 0);
    for (auto [version, processVersion] :
         {std::pair{0x20001, none}, {0x20002, none}, {0x20003, second}, {0x30000, second}, {0x30001, first}}) {
        SyntheticCamera camera;
        camera.header.version = version;
        // The settings are out of order and setting 1 is the second entry, so reading it back
        // shows that the number counts and not the position. Its value -0.5 is exact in binary and
        // can be compared with EXPECT_EQ.
        camera.header.numberedSettings = {{5, 1.5f}, {1, -0.5f}};
        const ImageFileInfo info = Read(camera, camera.Expose(FlatScene()), EmOk);
        EXPECT_EQ(info.header.height, 672u);
        EXPECT_EQ(Text(info, EmTagID::WhiteBalanceLabel), "Auto");
        float setting = 0;
        EXPECT_EQ(info.tags.getTagValue(EmTagID::OldSetting + 1, setting), EmOk);
        EXPECT_EQ(setting, -0.5f);
        EXPECT_EQ(info.checkVRFFileVersion(), processVersion) << std::hex << version;
    }
}

}  // namespace
