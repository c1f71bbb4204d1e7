/*
 * Finds the small picture of a file and returns it as a complete JPEG or bitmap file.
 * readVrfThumbnail picks a section from the directory and reads its header, whose data format then
 * decides the rest: raw rows go through makeImageBitMap3, JPEG data is passed on as it is but for
 * its start marker. If the file has only its first section to offer, in format 18, ExifThumbnail
 * takes the picture from the EXIF block instead.
 */
#include "VRF_ReadLib/cross/Thumbnail.h"

#include <algorithm>

#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"
#include "VRF_ReadLib/cross/TagValue.h"

namespace {

constexpr uint8_t JpegStart[] = {0xFF, 0xD8};

// The JPEG that the camera put into the EXIF block.
EmReturn ExifThumbnail(const ImageFileInfo& info, std::vector<uint8_t>& picture) {
    const auto offset = TagValue<uint32_t>(info, EmTagID::Ifd1 + Tag::ThumbnailOffset).value_or(0);
    const auto length = TagValue<uint32_t>(info, EmTagID::Ifd1 + Tag::ThumbnailLength).value_or(0);
    if (length == 0) return EmNoStructure;
    // Added in 64 bits: in 32, offset 0xFFFFFFF0 and length 0x20 would wrap to 0x10 and pass.
    if (uint64_t{offset} + length > info.exif.size()) return EmBeyondEnd;
    picture.assign(info.exif.begin() + offset, info.exif.begin() + offset + length);
    return EmOk;
}

// Rows of red, green, blue from the top become a bitmap file: blue, green, red from the bottom.
EmReturn makeImageBitMap3(const std::vector<uint8_t>& data, uint32_t columns, uint32_t rows,
                          std::vector<uint8_t>& picture) {
    // Rows are padded to a multiple of 4 bytes, in the input as in the bitmap: 5 columns take 15
    // bytes, so 16.
    const uint64_t rowBytes = (uint64_t{columns} * 3 + 3) / 4 * 4;
    // A width of 0 has to be caught before the division, which itself stands in for a product that
    // could overflow.
    if (rowBytes == 0 || rows == 0 || rows > data.size() / rowBytes) return EmBeyondEnd;

    constexpr uint32_t headerSize = ClassImageProcessingConst::BitmapHeaderSize;
    const auto fileSize = static_cast<uint32_t>(headerSize + rowBytes * rows);
    // The zeros also serve as row padding and as the header fields that aren't put below.
    picture.assign(fileSize, 0);
    auto put = [&](size_t at, uint32_t value) {
        for (int i = 0; i < 4; ++i) picture[at + i] = static_cast<uint8_t>(value >> 8 * i);
    };
    picture[0] = 'B';
    picture[1] = 'M';
    put(2, fileSize);
    put(10, headerSize);
    put(14, 40);  // size of the part that follows
    put(18, columns);
    put(22, rows);
    // Two 16-bit fields in one go: 0x00180001 is stored as 01 00 18 00, lowest byte first.
    put(26, 1 | 24 << 16);  // planes, bits a pixel
    for (uint32_t y = 0; y < rows; ++y) {
        const uint8_t* in = data.data() + rowBytes * (rows - 1 - y);
        uint8_t* out = picture.data() + headerSize + rowBytes * y;
        for (uint32_t x = 0; x < 3 * columns; x += 3) std::reverse_copy(in + x, in + x + 3, out + x);
    }
    return EmOk;
}

}  // namespace

EmReturn readVrfThumbnail(const ImageFileInfo& info, E_THUMBNAIL kind, std::vector<uint8_t>& picture) {
    // The third picture is the developed preview, the fourth its monochrome twin.
    if (kind == E_THUMBNAIL_AS_TAKEN) kind = info.header.markBits & 2 ? E_THUMBNAIL_MONOCHROME : E_THUMBNAIL_COLOR;
    const DirectorySectionEntry* section = nullptr;
    if (kind == E_THUMBNAIL_MONOCHROME) section = info.directory.getImageEntry(4);
    // A missing or empty monochrome picture falls back to the colour one.
    if (!section || section->length == 0) section = info.directory.getImageEntry(3);
    const bool onlyExif = section == nullptr;
    if (onlyExif) section = info.directory.getImageEntry(1);
    // Also keeps the subtraction below, which takes the header off the length, from wrapping
    // around.
    if (!section || section->length < ImageSectionHeader::Size) return EmNoStructure;

    FileIORead file;
    ImageSectionHeader header;
    if (const EmReturn status = getIma2Header(info, *section, file, header)) return status;
    const uint32_t format = header.dataFormat;
    if (format == 18 && onlyExif) return ExifThumbnail(info, picture);

    std::vector<uint8_t> data;
    if (const EmReturn status = file.readBytes(section->length - ImageSectionHeader::Size, data)) return status;
    if (format == 3) return makeImageBitMap3(data, header.columns, header.rows, picture);
    if (format != 18 && format != 25 && format != 26) return EmNoStructure;
    picture = std::move(data);
    // Compares both lengths too, so data shorter than two bytes isn't read past its end.
    if (!std::equal(JpegStart, JpegStart + 2, picture.begin(), picture.begin() + std::min<size_t>(2, picture.size()))) {
        picture.insert(picture.begin(), JpegStart, JpegStart + 2);
    }
    return EmOk;
}
