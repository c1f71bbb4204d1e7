/*
 * Decodes rows of prefix-coded symbols and, when asked, sums the differences they name into three
 * channels a pixel. One code table serves all rows, while decoder state and channel values start
 * anew with each.
 */
#include "huffcodec/Huffman06.h"

#include <algorithm>

#include "huffcodec/FHuffman.h"

int HuffmanDecode06(const void* coded, uint64_t pixelsPerRow, uint32_t rows, int symbolBits, const uint32_t* codeTable,
                    const uint32_t* rowOffsets, const int16_t* deltaTable, int rgbOutput, uint16_t* symbolRow, uint8_t*,
                    uint32_t symbolsPerRow, int tableEntries, int16_t* output) {
    // Sorted offsets keep the unsigned row sizes below from wrapping around.
    if (symbolBits < 1 || symbolBits > 16 || !std::is_sorted(rowOffsets, rowOffsets + rows + 1)) return 0;
    FHuffman coder(symbolBits);
    if (!coder.BuildTable(codeTable, std::max(0, tableEntries))) return 0;

    const uint32_t lastSymbol = (1u << symbolBits) - 1;
    const uint8_t* row = static_cast<const uint8_t*>(coded);
    for (uint32_t y = 0; y < rows; ++y) {
        const uint32_t size = rowOffsets[y + 1] - rowOffsets[y];
        uint32_t consumed, produced;
        coder.DecodeStart();
        coder.Decode(row, size, consumed, symbolRow, symbolsPerRow, produced);
        // Goes by the stored size, not by what was consumed, so a damaged row does not shift the
        // next.
        row += size;
        if (!rgbOutput) continue;
        const uint16_t* symbols = symbolRow;
        int16_t r = 0, g = 0, b = 0;
        auto next = [&](int16_t& channel) {
            // With differences of symbol - 512, red symbols 500 and 509 give -12, then -12 - 3 =
            // -15.
            channel = static_cast<int16_t>(channel + deltaTable[*symbols++ & lastSymbol]);
            *output++ = channel;
        };
        for (uint64_t x = 0; x < pixelsPerRow; ++x) next(r), next(g), next(b);
    }
    return 0;
}
