/*
 * Rebuilds a run of bytes from coded differences, using nine codes that the caller supplies. A
 * running value takes up one difference after the other until there are enough values, the data
 * ends or no code fits. Zeros then fill the rest, and the result is 0 in all three cases.
 */
#include "huffcodec/HuffmanCamf.h"

#include <cstdio>
#include <cstring>

#include "huffcodec/DifferenceCode.h"

namespace {

// The first code that the window begins with. Codes have 4 bits; in a longer one zeros follow.
Category judgeCategoryCamb(uint32_t window, const uint16_t* codes, const uint16_t* lengths) {
    for (int i = 0; i < 9; ++i) {
        const int length = lengths[i] & 0xFF;
        // A code 0101 of length 6 fits a window that begins with 010100.
        if (length <= 7 && (window >> 24 & getCodeMask(length)) == (codes[i] & 15u) << 4) return {i, length};
    }
    return {};
}

void ReportNoCategory(const uint8_t* coded, uint32_t codedSize, int64_t position) {
    const BitReader rest(coded + position / 8, codedSize - position / 8);
    std::printf("Illegal Category is detected\nCategory:%d, Data:0x%08X, BitPos:%d\n", -1,
                static_cast<uint32_t>(rest.Window() >> 32), static_cast<int>(position % 8));
}

}  // namespace

int HuffmanDecodeCAMF_forWq5(const void* coded, int8_t* output, uint32_t, uint32_t, uint32_t valueCount,
                             uint16_t initialValue, uint16_t, uint32_t, uint32_t, const uint16_t codes[9],
                             const uint16_t lengths[9], void*, uint32_t codedSize) {
    if (valueCount > CamfBytes) return -1;
    const DifferenceCode<8> code([&](uint32_t window) { return judgeCategoryCamb(window, codes, lengths); });
    const uint8_t* bytes = static_cast<const uint8_t*>(coded);
    BitReader data(bytes, codedSize);
    int value = initialValue;
    uint32_t count = 0;
    for (; count < valueCount && data.BitsLeft() > 0; ++count) {
        int difference;
        if (!code.Next(data, difference)) {
            ReportNoCategory(bytes, codedSize, int64_t{8} * codedSize - data.BitsLeft());
            break;
        }
        // The sum wraps within a byte: 250 and a difference of 10 give 4.
        value = static_cast<uint8_t>(value + difference);
        output[count] = static_cast<int8_t>(value);
    }
    // This clears up to CamfBytes however small valueCount is, so the caller's buffer must have
    // that full size.
    std::memset(output + count, 0, CamfBytes - count);
    return 0;
}
