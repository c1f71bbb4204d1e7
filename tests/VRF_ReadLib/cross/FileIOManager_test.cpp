#include "VRF_ReadLib/cross/FileIOManager.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/kit/TempFolder.h"
#include "tools/camera/ByteWriter.h"

namespace {

template <class Value>
Value Get(const ImageFileInfo& info, uint32_t tagId) {
    Value value{};
    EXPECT_EQ(info.tags.getTagValue(tagId, value), EmOk) << std::hex << tagId;
    return value;
}

struct ReadingFileInfo : testing::Test {
    TempFolder folder;
    int libraryStatus = -1;
    FileIOManager manager{PRODUCT_DIR "/", libraryStatus};

    EmReturn Read(const std::vector<uint8_t>& content, ImageFileInfo& info, const std::string& name = "a.vrf") {
        std::ofstream(folder.Path(name)).write(reinterpret_cast<const char*>(content.data()), content.size());
        return manager.readFileInfo(folder.Path(name), info);
    }
};

std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

TEST_F(ReadingFileInfo, NameAndContentTellTheType) {
    EXPECT_EQ(libraryStatus, 0);
    struct Case {
        const char* name;
        const char* content;
        EmReturn status;
        EmFileType type;
    };
    for (const Case& c : {
             Case{"a.jpeg", "\xFF\xD8\xFF\xE0", EmOk, EmFileType::JPEG},
             {"a.tif", "II*_", EmOk, EmFileType::TIFF},
             {"a.tiff", "MM_*", EmOk, EmFileType::TIFF},
             {"a.dng", "II*_", EmOk, EmFileType::DNG},
             {"a.VRI", "QELi", EmOk, EmFileType::VRI},
             {"a.AVI", "RIFF", EmNotFound, EmFileType::AVI},
             {"a.vrf", "QELi", EmWrongFile, EmFileType::None},
             {"a.Vrf", "QELb", EmWrongFile, EmFileType::None},
             {"vrf", "QELb", EmWrongFile, EmFileType::None},
             {"a.vrf", "QEL", EmBeyondEnd, EmFileType::None},
         }) {
        ImageFileInfo info;
        EXPECT_EQ(Read(Bytes(c.content), info, c.name), c.status) << c.name;
        EXPECT_EQ(info.header.fileType, c.type) << c.name;
    }
    ImageFileInfo info;
    EXPECT_EQ(manager.readFileInfo(folder.Path("missing.vrf"), info), EmNotOpened);
}

// A container from before version 4.0: `slots` numbered settings, of which two are filled, and a few properties.
std::vector<uint8_t> OldContainer(uint32_t version, int labels, int slots) {
    ByteWriter file;
    file.Text("QELb").Put(version).Text("0123456789abcdef");
    for (uint32_t number : {2, 5424, 3616, 90}) file.Put(number);
    for (const char* label : {"Daylight", "LC Blue"}) {
        if (labels-- > 0) file.Text(label).Zeros(32 - strlen(label));
    }
    const size_t numbers = file.Size(), values = numbers + slots;
    file.Zeros(5 * slots);
    file.Set(numbers + 3, uint8_t{5}).Set(values + 4 * 3, 1.5f);
    file.Set(numbers + slots - 1, uint8_t{0x16}).Set(values + 4 * (slots - 1), 0x01020304u);

    const auto section = static_cast<uint32_t>(file.Size());
    file.Text("PROP");
    for (uint32_t word : {1, 3, 0, 0, 0}) file.Put(word);
    for (uint32_t position : {0, 9, 15, 20, 20, 14}) file.Put(position);
    for (char letter : std::string_view("CAMMANUF\0KESTA\0MORE\0ISO\0", 24)) file.Put(static_cast<uint16_t>(letter));

    const auto directory = static_cast<uint32_t>(file.Size());
    file.Text("SECd").Put(0u).Put(1u).Put(section).Put(directory - section).Text("PROP").Put(directory);
    return file.Take();
}

TEST_F(ReadingFileInfo, OldContainersHaveLabelsSlotsAndProperties) {
    struct Case {
        uint32_t version;
        int labels, slots;
    };
    for (const Case& c :
         {Case{0x20001, 1, 32}, {0x20002, 1, 32}, {0x20003, 2, 32}, {0x30000, 2, 64}, {0x30001, 2, 64}}) {
        ImageFileInfo info;
        ASSERT_EQ(Read(OldContainer(c.version, c.labels, c.slots), info), EmOk) << std::hex << c.version;
        EXPECT_EQ(info.header.version, c.version);
        EXPECT_EQ(info.header.width, 5424u);
        EXPECT_EQ(info.header.height, 3616u);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::Rotation), 90u);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::MarkBits), 2u);
        EXPECT_EQ(Get<std::vector<uint8_t>>(info, EmTagID::UniqueIdentifier), Bytes("0123456789abcdef"));
        EXPECT_EQ(Get<std::string>(info, EmTagID::WhiteBalanceLabel), "Daylight");
        if (c.labels == 2) {
            EXPECT_EQ(Get<std::string>(info, EmTagID::ColorModeLabel), "LCBlue");
        }
        EXPECT_EQ(Get<float>(info, EmTagID::OldSetting + 5), 1.5f);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::OldSetting + 0x16), 0x01020304u);
        EXPECT_EQ(Get<std::string>(info, EmTagID::Property + 0x010F), "KESTA");
        EXPECT_EQ(Get<std::string>(info, EmTagID::Property + 0x8827), "");
        EXPECT_EQ(info.property("MORE"), "ISO");
    }
    for (uint32_t version : {0x20000, 0x30002}) {
        ImageFileInfo info;
        EXPECT_EQ(Read(OldContainer(version, 1, 32), info), EmUnreadable);
    }
}

}  // namespace
