/*
 * Hands arbitrary bytes to HuffmanDecode30 as an image section. Header, start values, code table
 * and plane sizes are read in just this order, since each read moves the reader on; what is left
 * is the coded planes.
 */
#include "huffcodec/Huffman30.h"

#include "VRF_ReadLib/cross/ImageProcessingManager.h"
#include "fuzz/FuzzTarget.h"
#include "fuzz/OlderSections.h"
#include "fuzz/RawSection.h"

// Word 1 of the header, which this coding leaves at 0, chooses between 16-bit numbers and floats.

std::vector<std::vector<uint8_t>> Seeds() { return {Section30(0).bytes, Section30(1).bytes}; }

void RunCase(std::span<const uint8_t> input) {
    FieldReader head(input, false);
    ImageSectionHeader section;
    if (!ReadSectionHeader(head, section)) return;
    const bool floats = section.word1 & 1;
    // Three floats or three 16-bit numbers a pixel: the seeds' 6 x 4 pixels make 288 or 144 bytes.
    // In 32 bits, 65535 x 65535 x 12 would overflow.
    const uint64_t decoded = uint64_t{section.columns} * section.rows * (floats ? 12 : 6);
    if (decoded > size_t{RawImageMegabytes} << 20) return;

    auto initialValues = head.Next<uint16_t, 4>();
    for (uint16_t& value : initialValues) value &= 1023;
    uint16_t codes[14], lengths[14];
    ReadCodeTable(head, codes, lengths);
    const auto planeSizes = ReadPlaneSizes(head);
    const ZeroedBytes image(decoded);
    HuffmanDecode30(head.Rest().data(), image.data(), static_cast<int>(section.columns), static_cast<int>(section.rows),
                    planeSizes.data(), codes, lengths, initialValues.data(), floats);
}
