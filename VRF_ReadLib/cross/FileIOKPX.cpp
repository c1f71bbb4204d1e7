/*
 * Walks the three linked directories of saved adjustments in the KPXA section and files each under
 * a tag base of its own.
 */
#include "VRF_ReadLib/cross/FileIOKPX.h"

#include "VRF_ReadLib/cross/FileIOIFD.h"

EmReturn readKpx(FileIORead& file, ImageFileInfo& info) {
    const DirectorySectionEntry* section = info.directory.find("KPXA");
    if (!section) return EmNotFound;
    // This section is read in the byte order of the EXIF block, which can differ from the
    // container's.
    file.bigEndian = info.exifBigEndian;
    const uint64_t start = section->offset;
    file.seek(start + 12);
    for (uint32_t& tagBase : info.lastSaved) {
        std::string name;
        file.readBytes(4, name);
        // Any other name counts as the first set.
        tagBase = name == "APD3" ? EmTagID::Saved3 : name == "APD2" ? EmTagID::Saved2 : EmTagID::Saved1;
    }
    // Links count from start + 4, so the first directory is at start + 24; offsets within the
    // entries count from start.
    uint32_t directory = 20;
    for (uint32_t tagBase : {EmTagID::Saved1, EmTagID::Saved2, EmTagID::Saved3}) {
        uint32_t count = 0;
        const uint64_t position = start + 4 + directory;
        file.seek(position);
        file.readValue(count);
        readEntries(file, info.tags, count, start, tagBase);
        directory = getNextApd(file, count, position);
    }
    return file.status();
}

EmReturn getKpxOffsetLength(const ImageFileInfo& info, uint32_t& length) {
    const DirectorySectionEntry* section = info.directory.find("KPXA");
    if (!section) return EmNotFound;
    length = section->length;
    return EmOk;
}
