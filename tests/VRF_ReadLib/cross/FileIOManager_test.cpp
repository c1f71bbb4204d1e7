/*
 * Runs the file manager on synthetic files and checks the status, header fields and tags it hands
 * back. Containers are built in memory, in some tests changed at fixed byte positions, then
 * written to a temporary folder and read through the fixture. The earlier tests cover file types,
 * old and new containers and kinds of values; the later ones cut, bend or inflate files and expect
 * a status instead of a crash or endless work. EmNotFound need not mean that reading failed: it
 * can come with info that is still usable.
 */
#include "VRF_ReadLib/cross/FileIOManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/FileIOKPX.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

namespace {

// Expects the tag to be there and reports its id in hex if it is not. The value starts as zero or
// empty, so a missing tag does not leave the caller comparing random data.
template <class Value>
Value Get(const ImageFileInfo& info, uint32_t tagId) {
    Value value{};
    EXPECT_EQ(info.tags.getTagValue(tagId, value), EmOk) << std::hex << tagId;
    return value;
}

// Members are initialised in the order they stand in, so libraryStatus must come before manager:
// the other way round, its -1 would overwrite what the manager's constructor stored. A test
// expects 0 there.
struct ReadingFileInfo : testing::Test {
    TempFolder folder;
    int libraryStatus = -1;
    FileIOManager manager{PRODUCT_DIR "/", libraryStatus};

    // The extension matters as well as the content, so tests of other file types pass their own
    // name. The stream is closed before the manager opens the file.
    EmReturn Read(const std::vector<uint8_t>& content, ImageFileInfo& info, const std::string& name = "a.vrf") {
        std::filesystem::remove(folder.Path(name));  // some file systems flush a file that is written over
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
    // Extensions count in either case, but the content must fit them: QELi is fine for a.VRI and
    // wrong for a.vrf. The contents are C strings, which end at a zero byte, so '_' stands where a
    // TIFF file has its zero. Three bytes are too few for the mark and give EmBeyondEnd. A refused
    // file keeps the type None, whereas the AVI file is recognised in spite of its EmNotFound.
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

TEST_F(ReadingFileInfo, FirstFrameTellsHowAMultiFrameFileIsCoded) {
    const SyntheticCamera camera(39, SyntheticCamera::Frame::Tiny, true);
    ImageFileInfo frame;
    // The status is EmNotFound, yet the info is complete enough to serve as a frame below.
    ASSERT_EQ(Read(camera.Write(camera.Expose(FlatScene())), frame), EmNotFound);
    ImageFileInfo whole;
    ASSERT_EQ(Read(Bytes("QELi"), whole, "a.vri"), EmOk);
    EXPECT_EQ(manager.readRawImageDataFormat(whole), EmWrongFile);
    // Without frames there was nothing to ask. Now the first one answers for the whole file, and
    // the empty second one does no harm.
    whole.frames = {frame, {}};
    EXPECT_EQ(manager.readRawImageDataFormat(whole), EmOk);
    EXPECT_EQ(whole.rawDataFormat, 39u);
    EXPECT_EQ(manager.readRawImageDataFormat(frame), EmOk);
    EXPECT_EQ(frame.rawDataFormat, 39u);

    RawImageInfo raw;
    // Knowing the coding is not enough: a multi-frame file as a whole has no single raw image to
    // decode.
    EXPECT_EQ(manager.readRawImage(whole, "", {}, {}, raw), EmWrongFile);
    whole.header.fileType = EmFileType::JPEG;
    EXPECT_EQ(manager.readRawImageDataFormat(whole), EmWrongFile);
}

// Builds a container with the features of the older versions: labels, numbered slots of settings
// and named properties. Only the version differs between calls, so the tests can tell what the
// reader makes of it.
std::vector<uint8_t> OldContainer(uint32_t version) {
    ContainerHeader header;
    header.version = version;
    header.width = 5424;
    header.height = 3616;
    header.rotation = 90;
    header.markBits = 2;
    header.whiteBalance = "Daylight";
    header.colorMode = "LC Blue";
    // Slot number 0 counts as unused, so its 9 must not turn up. The last slot carries the bits of
    // an integer in a float, which shows that slots can also be read as plain 32-bit numbers.
    header.numberedSettings = {{5, 1.5f}, {0, 9.f}, {0x16, std::bit_cast<float>(0x01020304)}};
    // Previews have their own byte order.
    return WriteContainer(
        header, {PreviewSection({}, {}, std::endian::big),
                 PropertySection({{"CAMMANUF", "KESTA"}, {"MORE", "ISO"}, {"ISO", ""}}, std::endian::little)});
}

TEST_F(ReadingFileInfo, OldContainersHaveLabelsSlotsAndProperties) {
    for (uint32_t version : {0x20001, 0x20002, 0x20003, 0x30000, 0x30001}) {
        ImageFileInfo info;
        ASSERT_EQ(Read(OldContainer(version), info), EmOk) << std::hex << version;
        EXPECT_EQ(info.header.version, version);
        EXPECT_EQ(info.header.width, 5424u);
        EXPECT_EQ(info.header.height, 3616u);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::Rotation), 90u);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::MarkBits), 2u);
        EXPECT_EQ(Get<std::vector<uint8_t>>(info, EmTagID::UniqueIdentifier), Bytes("SYNTHETIC-000001"));
        EXPECT_EQ(Get<std::string>(info, EmTagID::WhiteBalanceLabel), "Daylight");
        std::string colorMode;
        // Read without Get, which would report a failure if the label is missing. Versions below
        // 0x20003 yield no color mode; later ones yield "LC Blue" without its blank.
        info.tags.getTagValue(EmTagID::ColorModeLabel, colorMode);
        EXPECT_EQ(colorMode, version < 0x20003 ? "" : "LCBlue");
        EXPECT_EQ(Get<float>(info, EmTagID::OldSetting + 5), 1.5f);
        EXPECT_EQ(Get<uint32_t>(info, EmTagID::OldSetting + 0x16), 0x01020304u);
        EXPECT_EQ(info.tags.findIfdEntry(EmTagID::OldSetting), nullptr);
        EXPECT_EQ(Get<std::string>(info, EmTagID::Property + Tag::Make), "KESTA");
        EXPECT_EQ(Get<std::string>(info, EmTagID::Property + Tag::IsoSpeed), "");
        // MORE is found by its name although it has no tag id here. Its value equals the name of
        // the next property, and the two must not be mixed up.
        EXPECT_EQ(info.property("MORE"), "ISO");
    }
    // The nearest versions below and above the accepted ones.
    for (uint32_t version : {0x20000, 0x30002}) {
        ImageFileInfo info;
        EXPECT_EQ(Read(OldContainer(version), info), EmUnreadable);
    }
}

// Everything but pictures.
struct Container {
    std::endian previewOrder = std::endian::little;
    ContainerHeader header;
    std::vector<FileTag> captureFacts = {TextTag(0x9003, "2014:03:07 10:11:12")};
    // Three directories of saved adjustments, the second of them empty. The pair -3, 10 is one
    // signed fraction, and 70000 does not fit 16 bits, so a value read too narrow would show.
    std::array<std::vector<FileTag>, 3> adjustments = {{{{1, 1, {4}}, {3, 10, {-3, 10}}}, {}, {{5, 4, {70000}}}}};

    std::vector<uint8_t> Write() const {
        // The adjustments share the byte order of the preview, not that of the container around
        // them.
        const FileSection preview = PreviewSection(captureFacts, {TextTag(4, "HI")}, previewOrder);
        return WriteContainer(header, {preview, AdjustmentsSection(adjustments, previewOrder)});
    }
};

TEST_F(ReadingFileInfo, ContainerAndPreviewHaveTheirOwnByteOrder) {
    for (std::endian order : {std::endian::little, std::endian::big}) {
        for (std::endian previewOrder : {std::endian::little, std::endian::big}) {
            Container container;
            container.previewOrder = previewOrder;
            container.header.byteOrder = order;
            container.header.processVersion = {4, 0, 1, 0};
            container.header.width = 5424;
            container.header.captureSettings = {{1, 1, {2}}, {3, 10, {-7, 10}}, {0x1F, 3, {40000}}};
            ImageFileInfo info;
            ASSERT_EQ(Read(container.Write(), info), EmOk);
            // Each of the four parts of the version takes 16 bits, the first one on top: 4, 0, 1,
            // 0 becomes 0x0004'0000'0001'0000.
            EXPECT_EQ(info.checkVRFFileVersion(), 0x0004000000010000u);
            EXPECT_EQ(info.header.width, 5424u);
            EXPECT_EQ(Get<uint8_t>(info, EmTagID::Setting + 1), 2);
            EXPECT_EQ(Get<std::vector<int32_t>>(info, EmTagID::Setting + 3), (std::vector<int32_t>{-7, 10}));
            // 40000 is above 32767, so a signed reading would come out negative.
            EXPECT_EQ(Get<uint16_t>(info, EmTagID::Setting + 0x1F), 40000);
            EXPECT_EQ(Get<std::string>(info, EmTagID::Exif + Tag::DateTime), "2014:03:07 10:11:12");
            EXPECT_EQ(Get<std::string>(info, EmTagID::MakerNote + Tag::Resolution), "HI");
            EXPECT_EQ(info.makerNoteVersion, 0x0300);
            EXPECT_TRUE(info.checkMaker());
            EXPECT_EQ(Get<std::vector<int32_t>>(info, EmTagID::Saved1 + 3), (std::vector<int32_t>{-3, 10}));
            EXPECT_EQ(Get<uint32_t>(info, EmTagID::Saved3 + 5), 70000u);
        }
    }
}

TEST_F(ReadingFileInfo, PicturesTurnByQuarters) {
    // 270 is kept, while a full turn of 360 and the odd angle 45 both become 0.
    for (auto [written, read] : {std::pair{0u, 0u}, {270, 270}, {360, 0}, {45, 0}}) {
        Container container;
        container.header.rotation = written;
        ImageFileInfo info;
        ASSERT_EQ(Read(container.Write(), info), EmOk);
        EXPECT_EQ(info.header.rotation, read);
    }
}

TEST_F(ReadingFileInfo, SavedAdjustmentsNameTheirLastDirectory) {
    std::vector<uint8_t> content = Container().Write();
    // Both names have eight characters, so the exchange moves nothing else in the file. The first
    // name then leads to the third directory and the second name to the second.
    const std::vector<uint8_t> names = Bytes("APD1APD1"), others = Bytes("APD3APD2");
    const auto place = std::search(content.begin(), content.end(), names.begin(), names.end());
    ASSERT_NE(place, content.end());
    std::copy(others.begin(), others.end(), place);
    ImageFileInfo info;
    ASSERT_EQ(Read(content, info), EmOk);
    EXPECT_EQ(getLastSection(info, 0), EmTagID::Saved3);
    EXPECT_EQ(getLastSection(info, 1), EmTagID::Saved2);

    uint32_t length = 0;
    EXPECT_EQ(getKpxOffsetLength(info, length), EmOk);
    // The length covers the whole section as the writer made it, not just the directories in use.
    EXPECT_EQ(length, AdjustmentsSection(Container().adjustments, std::endian::little).bytes.size());
    EXPECT_EQ(getKpxOffsetLength({}, length), EmNotFound);
}

TEST_F(ReadingFileInfo, DirectoriesHoldEveryKindOfValue) {
    const std::string text(300, 'x');
    Container container;
    // Each entry is an id, a TIFF type and its values. Up to four bytes sit in the entry itself
    // and longer values elsewhere in the file, so tags 3 and 4, with four and six bytes, take
    // different ways. The float bytes are 0x40200000, which is 2.5, and the double is
    // 0x3FF8000000000000, which is 1.5.
    container.header.captureSettings = {
        {1, 11, {0, 0, 0x20, 0x40}},
        {2, 12, {0, 0, 0, 0, 0, 0, 0xF8, 0x3F}},
        {3, 3, {1, 2}},
        {4, 3, {1, 2, 3}},
        {5, 5, {1, 2, 3, 4, 5, 6}},
        {6, 6, {-5, 1, 2, 3, 4}},
        {7, 8, {-2}},
        {8, 9, {-70000}},
        TextTag(9, "ab"),
        TextTag(10, text + "   "),
    };
    std::vector<uint8_t> file = container.Write();
    // Entries begin at byte 56 and take 12 bytes each, with the count at their byte 4. The float
    // and the double are the first two, at 56 and 68, and each holds one value.
    file[56 + 4] = file[68 + 4] = 1;  // the writer counts the bytes of floats
    ImageFileInfo info;
    ASSERT_EQ(Read(file, info), EmOk);
    auto tag = [](uint32_t number) { return EmTagID::Setting + number; };
    EXPECT_EQ(Get<float>(info, tag(1)), 2.5f);
    EXPECT_EQ(Get<double>(info, tag(2)), 1.5);
    EXPECT_EQ(Get<std::vector<uint16_t>>(info, tag(3)), (std::vector<uint16_t>{1, 2}));
    EXPECT_EQ(Get<std::vector<uint16_t>>(info, tag(4)), (std::vector<uint16_t>{1, 2, 3}));
    EXPECT_EQ(Get<std::vector<uint32_t>>(info, tag(5)), (std::vector<uint32_t>{1, 2, 3, 4, 5, 6}));
    // Asking for a single number gives the first of several.
    EXPECT_EQ(Get<int8_t>(info, tag(6)), -5);
    EXPECT_EQ(Get<int16_t>(info, tag(7)), -2);
    EXPECT_EQ(Get<int32_t>(info, tag(8)), -70000);
    EXPECT_EQ(Get<std::string>(info, tag(9)), "ab");
    // The three blanks at the end are dropped.
    EXPECT_EQ(Get<std::string>(info, tag(10)), text);
}

TEST_F(ReadingFileInfo, WhatIsOptionalMayBeMissing) {
    ImageFileInfo bare, headless;
    EXPECT_EQ(Read(WriteContainer({}, {}), bare), EmNotFound);
    EXPECT_TRUE(bare.exif.empty());
    EXPECT_EQ(bare.checkVRFFileVersion(), 0x0003000100030000u);

    std::vector<uint8_t> file = Container().Write();
    const size_t preview = FindSection(file, "IMA2");
    // These two bytes are the big-endian length of the JPEG's Exif segment. It includes itself and
    // the six bytes of the Exif mark, so at least 8 is needed and 7 is one short. The rest of the
    // file must still be read.
    file[preview + 32] = 0;
    file[preview + 33] = 7;  // shorter than its own head
    EXPECT_EQ(Read(file, headless), EmOk);
    EXPECT_TRUE(headless.exif.empty());
    EXPECT_FALSE(headless.checkMaker());
}

TEST_F(ReadingFileInfo, ExifBlockIsKeptAsItIs) {
    const std::vector<uint8_t> file = Container().Write();
    ImageFileInfo info;
    ASSERT_EQ(Read(file, info), EmOk);
    // The TIFF block starts 40 bytes into the preview section, and tiffOffset counts from the
    // start of the file.
    EXPECT_EQ(info.tiffOffset, FindSection(file, "IMA2") + 40);
    const uint8_t* start = &file[info.tiffOffset];
    EXPECT_EQ(info.exif, std::vector<uint8_t>(start, start + info.exif.size()));
    EXPECT_EQ(start[info.exif.size()], 0xFF);  // the end marker of the JPEG follows
}

// Whatever the sanitizers or the clock object to fails these.
TEST_F(ReadingFileInfo, CutFilesAreRefused) {
    for (const std::vector<uint8_t>& file : {Container().Write(), OldContainer(0x20003)}) {
        // Stops one byte short of the whole file. The last four bytes tell where the directory is,
        // so even the smallest cut damages something that is needed.
        for (size_t length = 0; length < file.size(); ++length) {
            ImageFileInfo info;
            const EmReturn status = Read({file.begin(), file.begin() + length}, info);
            EXPECT_TRUE(status != EmOk && status != EmNotFound) << length << ": " << status;
        }
    }
}

TEST_F(ReadingFileInfo, BentNumbersEndInAStatus) {
    for (const std::vector<uint8_t>& file : {Container().Write(), OldContainer(0x20003)}) {
        // The first four bytes stay, or the file would be refused by its mark before anything else
        // is read. The places go up by one byte, so the number also lands across the borders of
        // fields.
        for (size_t place = 4; place + 4 <= file.size(); ++place) {
            // Sizes and offsets at the edges of 16, 31 and 32 bits. 0x15555556 times the 12 bytes
            // of an entry is 2^32 + 8, which would pass for 8 in 32 bits.
            for (uint32_t number : {0u, 255u, 0x10000u, 0x15555556u, 0x7FFFFFFFu, 0xFFFFFFF0u, 0xFFFFFFFFu}) {
                std::vector<uint8_t> bent = file;
                std::memcpy(&bent[place], &number, sizeof number);
                ImageFileInfo info;
                const EmReturn status = Read(bent, info);
                EXPECT_TRUE(status <= EmOk && status >= EmBeyondEnd) << place << " " << number;
                // Its result does not matter; it only has to cope with whatever the bent file left
                // in info.
                info.checkVRFFileVersion();
            }
        }
    }
}

TEST_F(ReadingFileInfo, ManyTagsCannotMultiplyTheFile) {
    constexpr uint32_t large = 1000000;
    Container container;
    for (uint16_t id = 0; id < 5000; ++id) container.header.captureSettings.push_back({id, 7, {0}});
    std::vector<uint8_t> file = container.Write();
    // Each entry now claims a million bytes, and its value 0 becomes an offset to the start of the
    // file. Copying them all would take 5 GB from a file of about one megabyte.
    for (size_t entry = 56; entry < 56 + 12 * 5000; entry += 12) std::memcpy(&file[entry + 4], &large, sizeof large);
    // The added zeros make each single claim fit the file, so only the sum can be refused. They go
    // before the last four bytes, which must stay last, and behind the directory, which therefore
    // keeps its position.
    file.insert(file.end() - 4, large, 0);
    ImageFileInfo info;
    EXPECT_EQ(Read(file, info), EmBeyondEnd);
}

// All names and values lead to the same long text.
TEST_F(ReadingFileInfo, TextsOfPropertiesCannotMultiplyTheFile) {
    const std::vector<std::pair<std::string, std::string>> properties(2000);
    ContainerHeader header;
    header.version = 0x20003;
    std::vector<uint8_t> file = WriteContainer(header, {PropertySection(properties, std::endian::little)});
    const size_t texts = FindSection(file, "PROP") + 24;
    // Each property has two offsets of four bytes, for its name and its value. With all of them 0,
    // the 4000 texts are one and the same, and at 100000 characters each they would add up to 400
    // million.
    std::fill_n(&file[texts], 8 * 2000, 0);
    file.insert(file.begin() + texts + 8 * 2000, 100000, 'x');
    // The long text pushed the directory back, so its position has to be written anew. Its 24
    // bytes end just before the four bytes that hold this position.
    const uint32_t directory = static_cast<uint32_t>(file.size() - 4) - 12 - 12;
    std::memcpy(&file[file.size() - 4], &directory, sizeof directory);
    ImageFileInfo info;
    EXPECT_EQ(Read(file, info), EmBeyondEnd);
}

}  // namespace
