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

// Characters of 16 bits, low byte first; one whose low byte is 0 ends the text.
std::string readString(FileIORead& file, uint64_t position) {
    constexpr size_t longest = 65536;
    std::string text;
    uint8_t character[2];
    file.seek(position);
    while (text.size() < longest && !file.readBytes(character) && character[0] != 0) {
        text += static_cast<char>(character[0]);
        if (character[1] != 0) text += static_cast<char>(character[1]);
    }
    return text;
}

}  // namespace

EmReturn readProp(FileIORead& file, ImageFileInfo& info) {
    const DirectorySectionEntry* section = info.directory.find("PROP");
    if (!section) return EmNoStructure;
    constexpr uint32_t most = 65536;
    uint32_t identifier, version, count = 0, unused[3];
    std::vector<uint8_t> positions;  // of name and value, in characters from the end of this table
    file.seek(section->offset);
    file.readValue(identifier, version, count, unused[0], unused[1], unused[2]);
    if (count > most) return file.fail(EmBeyondEnd);
    file.readBytes(uint64_t{8} * count, positions);
    const uint64_t texts = file.position();

    FieldReader fields(positions, file.bigEndian);
    while (count-- > 0 && !file.status()) {
        PropertySectionEntry property;
        property.name = readString(file, texts + uint64_t{2} * fields.Next<uint32_t>());
        property.value = readString(file, texts + uint64_t{2} * fields.Next<uint32_t>());
        info.properties.push_back(std::move(property));
    }
    if (file.status()) return file.status();
    for (const PropertySectionEntry& property : info.properties) {
        auto known = std::ranges::find(VRFTagIdTable, property.name, &KnownProperty::name);
        if (known != std::end(VRFTagIdTable)) info.tags.setTagValue(EmTagID::Property + known->tag, property.value);
    }
    return EmOk;
}
