/*
 * Answers questions about an opened file from what has been stored in its ImageFileInfo: where a
 * section lies, whether the maker's camera took it, and which process version it is to be
 * developed with. That version follows from the file type for finished pictures and from the
 * header for newer containers; for older ones it is looked up in a table by container version,
 * camera model and firmware. For maker and model the tags are asked first, and the named
 * properties stand in where a tag gives nothing.
 */
#include "VRF_ReadLib/cross/ImageFileInfo.h"

#include <algorithm>
#include <limits>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/Compatible.h"
#include "interface/EngineInterface.h"

namespace {

constexpr uint64_t NoProcessVersion = ClassImageProcessingConst::NoProcessVersion;

// "1.04" for a camera with the firmware 1.04.2.
std::string getCamFWVersion(const Ifd& tags) {
    std::string text;
    tags.getTagValue(EmTagID::MakerNote + Tag::Firmware, text);
    // A file without the tag counts as firmware 1.00, while a text without a point gives an empty
    // string.
    if (text.empty()) return "1.00";
    const size_t point = text.find('.');
    // In "1.04.2" the second point is at index 4, which leaves "1.04"; without a second point,
    // find gives npos and substr keeps the whole text.
    return point == text.npos ? "" : text.substr(0, text.find('.', point + 1));
}

// For containers before 4.0, which do not tell.
uint64_t selectusProcessVersion(uint32_t fileVersion, const std::string& model, float firmware) {
    constexpr float any = std::numeric_limits<float>::infinity();
    static constexpr struct {
        uint32_t firstVersion, lastVersion;  // of the container
        int model;
        float firmware;  // up to this one
        uint64_t processVersion;
    } rows[] = {
        {0x20002, 0x20002, 0, any, ProcessVersion(0, 0, 0, 0)},
        {0x20002, 0x20002, 1, any, ProcessVersion(0, 1, 0, 0)},
        {0x20002, 0x20002, 2, any, ProcessVersion(1, 0, 0, 0)},
        {0x20002, 0x20002, 3, any, ProcessVersion(1, 1, 0, 0)},
        {0x20002, 0x20002, 4, any, ProcessVersion(1, 1, 1, 0)},
        {0x20003, 0x20003, 8, any, ProcessVersion(1, 2, 0, 0)},
        {0x20003, 0x20003, 9, any, ProcessVersion(1, 2, 1, 0)},
        {0x20003, 0x20003, 5, any, ProcessVersion(1, 3, 0, 0)},
        {0x20003, 0x20003, 6, any, ProcessVersion(1, 3, 1, 0)},
        {0x20003, 0x20003, 7, any, ProcessVersion(1, 3, 2, 0)},
        {0x20003, 0x30000, 10, 0.47f, ProcessVersion(2, 0, 0, 0)},
        {0x20003, 0x30000, 10, 1.03f, ProcessVersion(2, 0, 1, 0)},
        {0x20003, 0x30000, 10, any, ProcessVersion(2, 0, 2, 0)},
        {0x20003, 0x30000, 11, any, ProcessVersion(2, 0, 2, 0)},
        {0x20003, 0x30000, 12, any, ProcessVersion(2, 1, 1, 0)},
        {0x20003, 0x30000, 13, 1.0f, ProcessVersion(2, 1, 0, 0)},
        {0x20003, 0x30000, 13, any, ProcessVersion(2, 1, 1, 0)},
        {0x20003, 0x30000, 14, any, ProcessVersion(2, 1, 1, 0)},
        {0x30001, 0x30001, 10, any, ProcessVersion(2, 0, 0, 0)},
        {0x30001, 0x30001, 11, any, ProcessVersion(2, 0, 0, 0)},
        {0x30001, 0x30001, 12, any, ProcessVersion(2, 1, 0, 0)},
        {0x30001, 0x30001, 13, any, ProcessVersion(2, 1, 0, 0)},
        {0x30001, 0x30001, 14, any, ProcessVersion(2, 1, 0, 0)},
    };
    // The first row that fits wins, so the rows of one model must stand in rising order of
    // firmware. The model at index 10 with firmware 1.0 in a container 0x20003 passes over the
    // 0.47 row and stops at 1.03, which gives 2.0.1.0.
    for (const auto& row : rows) {
        if (fileVersion >= row.firstVersion && fileVersion <= row.lastVersion && firmware <= row.firmware &&
            model == OLD_CAMERA_MODELS[row.model]) {
            return row.processVersion;
        }
    }
    return NoProcessVersion;
}

}  // namespace

const DirectorySectionEntry* DirectorySection::find(std::string_view kind) const {
    auto found = std::ranges::find(entries, kind, &DirectorySectionEntry::kind);
    return found == entries.end() ? nullptr : &*found;
}

const DirectorySectionEntry* DirectorySection::getImageEntry(int number) const {
    for (const DirectorySectionEntry& entry : entries) {
        // Other sections do not count down, because && skips the decrement for them. A number
        // below 1 does not get to 0 and ends in null.
        if ((entry.kind == "IMA2" || entry.kind == "IMAG") && --number == 0) return &entry;
    }
    return nullptr;
}

int DirectorySection::countIma2() const {
    int count = 0;
    while (getImageEntry(count + 1)) ++count;
    return count;
}

int DirectorySection::findFirstIMA2() const {
    const DirectorySectionEntry* first = getImageEntry(1);
    if (!first) return static_cast<int>(entries.size());
    // The distance from the start of the vector is the index from 0, hence the added 1.
    return first->kind == "IMA2" ? static_cast<int>(first - entries.data()) + 1 : -1;
}

const ImageFileInfo& ImageFileInfo::firstFrame() const {
    // Only a VRI with a filled list has frames to choose from; any other file speaks for itself.
    return header.fileType == EmFileType::VRI && !frames.empty() ? frames.front() : *this;
}

uint64_t ImageFileInfo::sectionStart(const DirectorySectionEntry& section) const {
    // Widened to 64 bits before the sum, so that a section beyond 4 GB keeps its place.
    return static_cast<uint64_t>(std::max<int64_t>(frameBase, 0)) + section.offset;
}

std::string ImageFileInfo::property(std::string_view name) const {
    auto found = std::ranges::find(properties, name, &PropertySectionEntry::name);
    return found == properties.end() ? "" : found->value;
}

bool ImageFileInfo::checkMaker() const {
    std::string make;
    if (tags.getTagValue(EmTagID::Ifd0 + Tag::Make, make) != EmOk) make = property("CAMMANUF");
    return make == "KESTA";
}

bool ImageFileInfo::getFileTagMarkValue(uint32_t& markBits) const {
    if (!checkMaker() && header.fileType != EmFileType::VRI) return false;
    // The second tag is read only when the first gives no number.
    return tags.getTagValue(EmTagID::MarkBits, markBits) == EmOk ||
           tags.getTagValue(EmTagID::MakerNote + Tag::NotedMarkBits, markBits) == EmOk;
}

uint64_t ImageFileInfo::checkVRFFileVersion() const {
    constexpr uint64_t picture8Bit = ProcessVersion(0xFFFF, 0, 0, 0), picture16Bit = ProcessVersion(0xFFFE, 0, 0, 0);
    switch (header.fileType) {
        case EmFileType::JPEG:
            return picture8Bit;
        case EmFileType::TIFF: {
            // Stays 0 when the tag is missing or of another type, which ends in NoProcessVersion.
            uint16_t bitsPerSample = 0;
            tags.getTagValue(EmTagID::Ifd0 + Tag::BitsPerSample, bitsPerSample);
            return bitsPerSample == 8 ? picture8Bit : bitsPerSample == 16 ? picture16Bit : NoProcessVersion;
        }
        case EmFileType::VRI:
            return header.processVersion;
        case EmFileType::VRF:
            break;
        default:
            return NoProcessVersion;
    }
    // From container 4.0 on the header tells the version itself; below that, the table needs model
    // and firmware.
    if (header.version >= 0x40000) return header.processVersion;
    std::string model;
    tags.getTagValue(EmTagID::Property + Tag::Model, model);
    if (model.empty()) model = property("CAMMODEL");
    float firmware;
    floatParse(getCamFWVersion(tags), firmware);
    return selectusProcessVersion(header.version, model, firmware);
}
