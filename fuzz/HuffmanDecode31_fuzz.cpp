/*
 * Hands arbitrary bytes to HuffmanDecode31 as an image section, with seeds from small synthetic
 * pictures. The fields in front of the coded planes are read in their stored order, and the output
 * is allocated only once the plane dimensions are known, because its size depends on them.
 */
#include "huffcodec/Huffman31.h"

#include "VRF_ReadLib/cross/ImageProcessingManager.h"
#include "fuzz/FuzzTarget.h"
#include "fuzz/RawSection.h"
#include "fuzz/SmallCamera.h"

std::vector<std::vector<uint8_t>> Seeds() {
    using Frame = SyntheticCamera::Frame;
    std::vector<std::vector<uint8_t>> seeds;
    for (uint32_t format : {31, 32, 35, 36, 37, 38}) {
        for (bool low : {false, true}) {
            seeds.push_back(RawSectionOf(Shrunk(SyntheticCamera(37, Frame::Tiny, low))));
            // The data format is the fourth 32-bit field, so it begins at byte 12; each of these
            // numbers fits in its low byte.
            seeds.back()[12] = static_cast<uint8_t>(format);
        }
    }
    // For format 35 the decoder halves widths above 4000: 5888 columns become 2944, and only plane
    // rows longer than that hold special values.
    seeds.push_back(RawSectionOf(Shrunk(SyntheticCamera(35, Frame::Real), 5888, 2)));  // with special pixels
    return seeds;
}

void RunCase(std::span<const uint8_t> input) {
    FieldReader head(input, false);
    ImageSectionHeader section;
    if (!ReadSectionHeader(head, section)) return;
    const uint32_t format = section.dataFormat;
    if (format != 31 && format != 32 && (format < 35 || format > 42)) return;

    uint16_t planeColumns[3], planeRows[3], codes[18], lengths[18];
    for (int i = 0; i < 3; ++i) {
        planeColumns[i] = head.Next<uint16_t>();
        planeRows[i] = head.Next<uint16_t>();
    }
    const auto initialValues = head.Next<uint16_t, 4>();
    ReadCodeTable(head, codes, lengths);
    const auto planeSizes = ReadPlaneSizes(head);
    const uint64_t decoded = DecodedSize(section, planeColumns, planeRows);
    if (decoded > size_t{RawImageMegabytes} << 20) return;

    const ZeroedBytes image(decoded);
    // Without any data left this is 0, which the decoder takes for no limit. ReadPlaneSizes has by
    // then cut all three sizes to 0, so nothing is read.
    const auto dataSize = static_cast<uint32_t>(head.Rest().size());
    HuffmanDecode31(head.Rest().data(), image.data(), static_cast<int>(section.columns), static_cast<int>(section.rows),
                    planeSizes.data(), codes, lengths, initialValues.data(), 0, 0, static_cast<int>(format), dataSize,
                    planeColumns, planeRows);
}
