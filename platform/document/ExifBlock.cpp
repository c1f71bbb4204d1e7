/*
 * Walks a directory of a TIFF-structured EXIF block and hands each usable field to a callback, its
 * numbers turned to little-endian order. ForEachField takes the main directory's offset from the
 * header; for the EXIF directory it first searches the main one for the pointer. Offsets and
 * counts are checked against the block before use: a field that leads outside is skipped, and a
 * directory that is cut short ends the walk.
 */
#include "platform/document/ExifBlock.h"

#include <algorithm>

namespace {

constexpr uint16_t kExifPointer = 0x8769;
// Bytes of one item, and of the numbers in it, by type.
constexpr uint8_t kItemBytes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
// Differs from the item size only for types 5 and 10, whose eight bytes are two numbers of four.
constexpr uint8_t kNumberBytes[] = {0, 1, 1, 2, 4, 4, 1, 1, 2, 4, 4, 4, 8};

class Block {
public:
    explicit Block(std::span<const uint8_t> bytes) : m_Bytes(bytes), m_bBigEndian(!bytes.empty() && bytes[0] == 'M') {}
    // Subtracts rather than adds, so that a huge offset or count cannot wrap around and pass.
    bool Has(uint64_t offset, uint64_t count) const {
        return offset <= m_Bytes.size() && count <= m_Bytes.size() - offset;
    }
    // `width` bytes as a number; 0 outside the block.
    uint32_t Number(uint64_t offset, int width) const {
        if (!Has(offset, width)) return 0;
        uint32_t number = 0;
        for (int i = 0; i < width; ++i) number = number << 8 | m_Bytes[offset + (m_bBigEndian ? i : width - 1 - i)];
        return number;
    }
    // The caller must have checked the range with Has. Bytes are reversed number by number, so a
    // `width` of 4 turns an eight-byte fraction as two numbers.
    std::string Data(uint64_t offset, uint64_t count, int width) const {
        std::string data(reinterpret_cast<const char*>(m_Bytes.data()) + offset, count);
        for (size_t i = 0; m_bBigEndian && i + width <= data.size(); i += width)
            std::reverse(data.begin() + i, data.begin() + i + width);
        return data;
    }

private:
    std::span<const uint8_t> m_Bytes;
    bool m_bBigEndian;
};

}  // namespace

void ForEachField(std::span<const uint8_t> bytes, ExifDirectory directory,
                  const std::function<void(const ExifField&)>& take) {
    const Block block(bytes);
    auto forEach = [&](uint64_t offset, const auto& body) {
        const uint32_t count = offset ? block.Number(offset, 2) : 0;
        for (uint64_t entry = offset + 2; entry < offset + 2 + 12 * uint64_t{count}; entry += 12) {
            if (!block.Has(entry, 12)) return;
            ExifField field{static_cast<uint16_t>(block.Number(entry, 2)),
                            static_cast<uint16_t>(block.Number(entry + 2, 2)),
                            block.Number(entry + 4, 4),
                            {}};
            if (field.type == 0 || field.type >= std::size(kItemBytes)) continue;
            const uint64_t size = uint64_t{field.count} * kItemBytes[field.type];
            // Up to four bytes lie in the entry itself, more at the offset stored there: two
            // shorts are found at entry + 8, three shorts elsewhere.
            const uint64_t place = size > 4 ? block.Number(entry + 8, 4) : entry + 8;
            if (size == 0 || !block.Has(place, size)) continue;
            field.data = block.Data(place, size, kNumberBytes[field.type]);
            body(field, place);
        }
    };
    const uint32_t main = block.Number(4, 4);
    if (directory == ExifDirectory::Main) return forEach(main, [&](const ExifField& field, uint64_t) { take(field); });
    uint32_t exif = 0;
    forEach(main, [&](const ExifField& field, uint64_t place) {
        // Stays 0 when there is no pointer, and forEach takes offset 0 for a directory without
        // entries.
        if (field.tag == kExifPointer) exif = block.Number(place, 4);
    });
    forEach(exif, [&](const ExifField& field, uint64_t) { take(field); });
}
