#include "tools/camera/SyntheticCamera.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "VRF_ReadLib/cross/CalibrationData.h"
#include "VRF_ReadLib/cross/FileIOManager.h"
#include "interface/EngineInterface.h"
#include "tests/kit/TempFolder.h"

namespace {

template <class T>
T At(const uint8_t* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// Decodes a plane bit by bit.
std::vector<uint16_t> Decode(const uint8_t* coded, int columns, int rows, int initial) {
    size_t position = 0;
    auto bits = [&](int count) {
        int value = 0;
        for (; count > 0; --count, ++position) value = value << 1 | (coded[position / 8] >> (7 - position % 8) & 1);
        return value;
    };
    std::vector<uint16_t> samples;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            const int category = bits(4);
            int difference = bits(category);
            if (category && !(difference >> (category - 1))) difference -= (1 << category) - 1;
            const int before = x > 1 ? samples.end()[-2] : y > 1 ? samples.end()[-2 * columns] : initial;
            samples.push_back(static_cast<uint16_t>(before + difference));
        }
    return samples;
}

TEST(SyntheticCamera, WritesTheSamplesThatItSaw) {
    const Scene scene = [](float x, float y) { return Light{x, y, x * y}; };
    for (uint32_t format : {35, 37, 39, 41})
        for (bool low : {true, false}) {
            if (format == 35 && !low) continue;
            SyntheticCamera camera(format, SyntheticCamera::Frame::Tiny, low);
            const RawFrame frame = camera.Expose(scene, 50);
            const std::vector<uint8_t> file = camera.Write(frame);
            const uint8_t* section = &file[FindSection(file, "IMAG")];
            EXPECT_EQ(At<uint32_t>(section + 12), format);
            const uint8_t* coded = section + 96;
            for (int i = 0; i < 3; ++i) {
                const auto columns = At<uint16_t>(section + 28 + 4 * i), rows = At<uint16_t>(section + 30 + 4 * i);
                ASSERT_EQ(Decode(coded, columns, rows, At<uint16_t>(section + 40)), frame[i].samples) << format << low;
                coded += (At<int32_t>(section + 84 + 4 * i) + 15) / 16 * 16;
            }
            EXPECT_EQ(coded, section + 96 + At<uint32_t>(section + 24));
        }
}

struct ReadByThePlugIn : testing::Test {
    ImageFileInfo Read(const SyntheticCamera& camera, EmReturn expected) {
        const std::vector<uint8_t> file = camera.Write(camera.Expose(FlatScene()));
        std::ofstream(folder.Path("a.vrf")).write(reinterpret_cast<const char*>(file.data()), file.size());
        int status;
        ImageFileInfo info;
        EXPECT_EQ(FileIOManager(PRODUCT_DIR "/", status).readFileInfo(folder.Path("a.vrf"), info), expected);
        return info;
    }
    static std::string Text(const ImageFileInfo& info, uint32_t tag) {
        std::string text;
        EXPECT_EQ(info.tags.getTagValue(tag, text), EmOk) << std::hex << tag;
        return text;
    }
    TempFolder folder;
};

TEST_F(ReadByThePlugIn, FilesTellWhatTheCameraWasSetTo) {
    EXPECT_EQ(Read(SyntheticCamera(), EmNotFound).checkVRFFileVersion(), ProcessVersion(3, 1, 3, 0));
    for (std::endian order : {std::endian::little, std::endian::big})
        for (std::endian previewOrder : {std::endian::little, std::endian::big}) {
            SyntheticCamera camera(39);
            camera.header.byteOrder = order;
            camera.previewByteOrder = previewOrder;
            camera.header.rotation = 270;
            camera.header.captureSettings = {{3, 10, {-7, 10}}, TextTag(2, "a longer text")};
            camera.savedAdjustments = {{{{9, 10, {12, 10}}}, {}, {TextTag(1, "last directory")}}};
            const ImageFileInfo info = Read(camera, EmOk);
            EXPECT_EQ(info.checkVRFFileVersion(), ProcessVersion(4, 0, 1, 0));
            EXPECT_TRUE(info.checkMaker());
            EXPECT_EQ(info.header.width, 896u);
            EXPECT_EQ(info.header.rotation, 270u);
            EXPECT_EQ(info.makerNoteVersion, 0x0300);
            EXPECT_EQ(Text(info, EmTagID::Exif + 0x9003), "2024:06:21 12:00:00");
            EXPECT_EQ(Text(info, EmTagID::MakerNote + 4), "HI");
            EXPECT_EQ(Text(info, EmTagID::Setting + 2), "a longer text");
            EXPECT_EQ(Text(info, EmTagID::Saved3 + 1), "last directory");
            for (auto [tag, numerator] : {std::pair{EmTagID::Setting + 3, -7}, {EmTagID::Saved1 + 9, 12}}) {
                std::vector<int32_t> value;
                EXPECT_EQ(info.tags.getTagValue(tag, value), EmOk);
                EXPECT_EQ(value, (std::vector<int32_t>{numerator, 10}));
            }
        }
}

TEST_F(ReadByThePlugIn, OldContainersNameTheCamera) {
    constexpr uint64_t none = ~uint64_t{0}, first = ProcessVersion(2, 1, 0, 0), second = ProcessVersion(2, 1, 1, 0);
    for (auto [version, processVersion] :
         {std::pair{0x20001, none}, {0x20002, none}, {0x20003, second}, {0x30000, second}, {0x30001, first}}) {
        SyntheticCamera camera;
        camera.header.version = version;
        camera.header.numberedSettings = {{5, 1.5f}, {1, -0.5f}};
        const ImageFileInfo info = Read(camera, EmOk);
        EXPECT_EQ(info.header.height, 672u);
        EXPECT_EQ(Text(info, EmTagID::WhiteBalanceLabel), "Auto");
        float setting = 0;
        EXPECT_EQ(info.tags.getTagValue(EmTagID::OldSetting + 1, setting), EmOk);
        EXPECT_EQ(setting, -0.5f);
        EXPECT_EQ(info.checkVRFFileVersion(), processVersion) << std::hex << version;
    }
}

TEST(SyntheticCamera, HidesCalibrationDataAsReadersExpect) {
    const std::vector<uint8_t> plain = SyntheticCamera().CalibrationData();
    for (uint32_t coding : {4, 2})
        for (std::endian order : {std::endian::little, std::endian::big}) {
            const FileSection section = CalibrationSection(plain, coding, order);
            ZeroedBytes data;
            ASSERT_EQ(DecodeCalibrationData({}, section.bytes, order == std::endian::big, data), 0);
            EXPECT_EQ(std::vector<uint8_t>(data.data(), data.data() + plain.size()), plain) << coding;
        }
}

}  // namespace
