/*
 * Turns the capture settings into tags, from one of two layouts: numbered slots in single-frame
 * files below version 0x40000, directory entries in the rest.
 */
#include "VRF_ReadLib/cross/FileIOHeaderExtended.h"

#include <algorithm>

#include "VRF_ReadLib/cross/FileIOIFD.h"

namespace {

// Labels, then numbered slots: first the numbers of all, 0 for an empty slot, then the values.
EmReturn readV2xV3x(FileIORead& file, ImageFileInfo& info) {
    static constexpr uint32_t known[] = {0x20001, 0x20002, 0x20003, 0x30000, 0x30001};
    const uint32_t version = info.header.version;
    if (std::ranges::find(known, version) == std::end(known)) return file.fail(EmUnreadable);

    std::string whiteBalance, colorMode;
    file.readText(32, whiteBalance);
    info.tags.setTagValue(EmTagID::WhiteBalanceLabel, whiteBalance);
    if (version >= 0x20003) {
        file.readText(32, colorMode);
        info.tags.setTagValue(EmTagID::ColorModeLabel, colorMode);
    }

    const size_t slots = version >= 0x30000 ? 64 : 32;
    std::string numbers, values;
    file.readBytes(slots, numbers);
    file.readBytes(4 * slots, values);
    // After a failed read the strings may be empty, so the status is tested before a slot is
    // indexed.
    for (size_t slot = 0; slot < slots && !file.status(); ++slot) {
        const auto number = static_cast<uint8_t>(numbers[slot]);
        const FieldType type = number == 0x15 || number == 0x16 ? FieldType::Long : FieldType::Float;
        // Slot 3 has its value in bytes 12 to 15. They are stored as they stand, since readHeader
        // leaves files of these versions little-endian.
        if (number != 0) info.tags.addEntry(EmTagID::OldSetting + number, {type, values.substr(4 * slot, 4)});
    }
    return file.status();
}

}  // namespace

EmReturn readHeaderExtended(FileIORead& file, ImageFileInfo& info) {
    if (info.header.fileType != EmFileType::VRI && info.header.version < 0x40000) return readV2xV3x(file, info);
    uint32_t count = 0;
    file.readValue(count);
    // Base 0: offsets in these entries count from the start of the file.
    return readEntries(file, info.tags, count, 0, EmTagID::Setting);
}
