/*
 * Reads the fixed fields in the order they are stored, sets the byte order on the way and hands
 * over to readHeaderExtended at the position reached.
 */
#include "VRF_ReadLib/cross/FileIOHeader.h"

#include "VRF_ReadLib/cross/FileIOHeaderExtended.h"
#include "interface/EngineInterface.h"

EmReturn readHeader(FileIORead& file, ImageFileInfo& info, uint64_t position) {
    Header& header = info.header;
    const bool multiFrame = header.fileType == EmFileType::VRI;
    // The version stands before the word that tells the byte order, so it is read low byte first
    // in every file.
    file.bigEndian = false;
    file.seek(position);
    file.readValue(header.version);
    if (multiFrame || header.version >= 0x40000) {
        uint32_t littleEndian = 1;
        uint16_t version[4] = {};
        file.readValue(littleEndian);
        // A failed read leaves the 1, hence little-endian.
        info.bigEndian = file.bigEndian = littleEndian == 0;
        file.readValue(version[0], version[1], version[2], version[3]);
        header.processVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
    }

    std::vector<uint8_t> identifier, sortData;
    file.readBytes(16, identifier);
    file.readValue(header.markBits, header.width, header.height, header.rotation);
    // Quarter turns from 0 to 270 stay; 45 or 360 becomes 0.
    if (header.rotation > 270 || header.rotation % 90 != 0) header.rotation = 0;
    info.tags.setTagValue(EmTagID::UniqueIdentifier, identifier);
    info.tags.setTagValue(EmTagID::MarkBits, header.markBits);
    info.tags.setTagValue(EmTagID::Rotation, header.rotation);
    if (multiFrame) {
        file.readBytes(16, sortData);
        info.tags.setTagValue(EmTagID::SortData, sortData);
    }
    return readHeaderExtended(file, info);
}
