/*
 * Takes one image section apart and decodes it with HuffmanDecode06. After the header come 1024
 * deltas, 1024 codes, the coded bytes and, at the very end, a 4-byte offset for each row. Whatever
 * would break the decoder's preconditions is turned away first.
 */
#include "huffcodec/Huffman06.h"

#include "VRF_ReadLib/cross/ImageProcessingManager.h"
#include "fuzz/FuzzTarget.h"
#include "fuzz/OlderSections.h"
#include "fuzz/RawSection.h"

std::vector<std::vector<uint8_t>> Seeds() { return {Section06().bytes}; }

void RunCase(std::span<const uint8_t> input) {
    FieldReader head(input, false);
    ImageSectionHeader section;
    const bool sound = ReadSectionHeader(head, section);
    const uint64_t pixels = uint64_t{section.columns} * section.rows;
    const auto deltas = head.Next<uint16_t, 1024>();
    const auto codes = head.Next<uint32_t, 1024>();
    const size_t offsetBytes = size_t{4} * section.rows;
    // Three 16-bit samples make 6 bytes a pixel; the limit bounds memory and time.
    if (!sound || pixels * 6 > size_t{RawImageMegabytes} << 20 || head.Rest().size() < offsetBytes) return;

    const size_t codedSize = head.Rest().size() - offsetBytes;
    const std::vector<uint8_t> coded(head.Rest().begin(), head.Rest().begin() + codedSize);
    FieldReader offsets(head.Rest().subspan(codedSize), false);
    // One entry more than rows, so that the last row has an end too: offsets 0 and 40 with 100
    // coded bytes give 0, 40, 100.
    std::vector<uint32_t> rows(section.rows + 1, static_cast<uint32_t>(codedSize));
    for (uint32_t i = 0; i < section.rows; ++i) rows[i] = offsets.Next<uint32_t>();
    // As the last entry is the coded size, ascending order also proves that no offset lies beyond
    // it.
    if (!std::is_sorted(rows.begin(), rows.end())) return;

    std::vector<uint16_t> symbols(size_t{3} * section.columns);
    const ZeroedBytes image(pixels * 6);
    HuffmanDecode06(coded.data(), section.columns, section.rows, 10, codes.data(), rows.data(),
                    reinterpret_cast<const int16_t*>(deltas.data()), 1, symbols.data(), nullptr, 3 * section.columns,
                    1024, reinterpret_cast<int16_t*>(image.data()));
}
