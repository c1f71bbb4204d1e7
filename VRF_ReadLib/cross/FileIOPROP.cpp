#include "VRF_ReadLib/cross/FileIOPROP.h"

#include <algorithm>

#include "VRF_ReadLib/cross/FieldReader.h"

namespace {

struct KnownProperty {
    const char* name;
    uint32_t tag;
};
// Where EXIF has a tag for the same thing, the number is that of EXIF.
constexpr KnownProperty VRFTagIdTable[] = {
    {"AEMODE", 0x09},
    {"AFMODE", 0x05},
    {"APERTURE", Tag::FNumber},
    {"AP_DESC", 0x49},
    {"BRACKET", 0x19},
    {"BURST", Tag::Burst},
    {"CAMMANUF", Tag::Make},
    {"CAMMODEL", Tag::Model},
    {"CAMNAME", 0x52},
    {"CAMSERIAL", 0x02},
    {"CM_DESC", Tag::ColorMode},
    {"COLORSPACE", Tag::NamedColorSpace},
    {"CONT_DESC", 0x5A},
    {"DARKTEMP", 0x38},
    {"DRIVE", 0x03},
    {"EXPCOMP", Tag::ExposureBias},
    {"EXPNET", Tag::ExposureNet},
    {"EXPTIME", Tag::ExposureUsed},
    {"FIRMVERS", Tag::Firmware},
    {"FLASH", Tag::Flash},
    {"FLASHPOWER", 0x46},
    {"FLENGTH", Tag::FocalLength},
    {"FLEQ35MM", Tag::FocalLength35mm},
    {"FOCUS", Tag::FocusMode},
    {"FPGAVERS", 0x39},
    {"IMAGEBOARDID", 0x53},
    {"IMAGERTEMP", 0x55},
    {"ISO", Tag::IsoSpeed},
    {"LENSARANGE", 0x48},
    {"LENSFRANGE", 0x0A},
    {"LENSMODEL", Tag::LensModel},
    {"PMODE", Tag::ExposureMode},
    {"RESOLUTION", Tag::Resolution},
    {"ROTATION", 0x0112},
    {"SATU_DESC", 0x5C},
    {"SENSORID", Tag::Sensor},
    {"SHARP_DESC", 0x5B},
    {"SHUTTER", Tag::ExposureTime},
    {"SH_DESC", Tag::ShutterSetting},
    {"TELECONV", 0x29},
    {"TIME", Tag::DateTime},
    {"WB_DESC", Tag::WhiteBalance},
    {"FLASHEXPCOMP", Tag::FlashExposureBias},
};

// The texts of a section: characters of 16 bits, low byte first; one whose low byte is 0 ends a text. Texts may share
// their place, but not so that a small file unfolds into more than anybody reads.
class Texts {
public:
    static constexpr size_t Longest = 65536;

    // They are read in one go, up to where one that begins at `last` must have ended.
    Texts(FileIORead& file, uint64_t last) : m_file(file) {
        const uint64_t end = last + 2 * Longest;
        if (last > m_left) file.fail(EmBeyondEnd);
        file.readBytes(std::min(end, file.size() - file.position()), m_characters);
    }
    std::string At(uint64_t position) {
        std::string text;
        for (; text.size() < Longest; position += 2) {
            if (position + 2 > m_characters.size() || m_left == 0) {
                m_file.fail(EmBeyondEnd);
                break;
            }
            const uint8_t low = m_characters[position], high = m_characters[position + 1];
            if (low == 0) break;
            text += static_cast<char>(low);
            if (high != 0) text += static_cast<char>(high);
            --m_left;
        }
        return text;
    }

private:
    FileIORead& m_file;
    std::vector<uint8_t> m_characters;
    uint64_t m_left = 16 << 20;
};

}  // namespace

EmReturn readProp(FileIORead& file, ImageFileInfo& info) {
    const DirectorySectionEntry* section = info.directory.find("PROP");
    if (!section) return EmNoStructure;
    constexpr uint32_t most = 65536;
    uint32_t identifier, version, count = 0, unused[3];
    std::vector<uint8_t> table;
    file.seek(section->offset);
    file.readValue(identifier, version, count, unused[0], unused[1], unused[2]);
    if (count > most) return file.fail(EmBeyondEnd);
    file.readBytes(uint64_t{8} * count, table);

    // Of name and value in turn, in bytes from the end of the table.
    std::vector<uint64_t> positions(table.size() / 4);
    FieldReader fields(table, file.bigEndian);
    for (uint64_t& position : positions) position = uint64_t{2} * fields.Next<uint32_t>();
    if (!positions.empty()) {
        Texts texts(file, *std::ranges::max_element(positions));
        for (size_t i = 0; i < positions.size() && !file.status(); i += 2) {
            info.properties.push_back({texts.At(positions[i]), texts.At(positions[i + 1])});
        }
    }
    if (file.status()) return file.status();
    for (const PropertySectionEntry& property : info.properties) {
        auto known = std::ranges::find(VRFTagIdTable, property.name, &KnownProperty::name);
        if (known != std::end(VRFTagIdTable)) info.tags.setTagValue(EmTagID::Property + known->tag, property.value);
    }
    return EmOk;
}
