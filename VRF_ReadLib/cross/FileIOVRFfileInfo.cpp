#include "VRF_ReadLib/cross/FileIOVRFfileInfo.h"

#include <algorithm>

#include "VRF_ReadLib/cross/FileIODirectorySection.h"
#include "VRF_ReadLib/cross/FileIOHeader.h"
#include "VRF_ReadLib/cross/FileIOIFD.h"
#include "VRF_ReadLib/cross/FileIOKPX.h"
#include "VRF_ReadLib/cross/FileIOPROP.h"

namespace {

// The EXIF block stands at the start of the JPEG preview in the first image section.
EmReturn readExif(FileIORead& file, ImageFileInfo& info) {
    const DirectorySectionEntry* image = info.directory.getImageEntry(1);
    if (!image) return EmOk;
    uint32_t markers = 0;
    uint16_t length = 0;
    file.bigEndian = true;
    file.seek(uint64_t{image->offset} + 28);
    file.readValue(markers);
    if (markers != 0xFFD8FFE1) return file.status();  // a JPEG that begins with an APP1 segment
    file.readValue(length);
    constexpr uint16_t head = 8;  // the length itself and "Exif"
    if (length < head) return file.status();
    const uint64_t start = uint64_t{image->offset} + 40;
    file.seek(start);
    file.readBytes(std::min<uint64_t>(length - head, file.size() - file.position()), info.exif);
    return readIdf(file, info, start);
}

}  // namespace

EmReturn readVrfInfo(FileIORead& file, ImageFileInfo& info) {
    if (EmReturn status = readHeader(file, info)) return status;
    if (EmReturn status = readDirectorySection(file, info.directory)) return status;
    if (EmReturn status = readExif(file, info)) return status;
    file.bigEndian = info.bigEndian;
    return info.header.version >= 0x40000 ? readKpx(file, info) : readProp(file, info);
}
