#include "huffcodec/Huffman06.h"

#include <algorithm>

#include "huffcodec/FHuffman.h"

int HuffmanDecode06(const void* coded, uint64_t pixelsPerRow, uint32_t rows, int symbolBits, const uint32_t* codeTable,
                    const uint32_t* rowOffsets, const int16_t* deltaTable, int rgbOutput, uint16_t* symbolRow, uint8_t*,
                    uint32_t symbolsPerRow, int tableEntries, int16_t* output) {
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
        row += size;
        if (!rgbOutput) continue;
        int16_t channels[3] = {};
        for (uint64_t i = 0; i < 3 * pixelsPerRow; ++i) {
            channels[i % 3] = static_cast<int16_t>(channels[i % 3] + deltaTable[symbolRow[i] & lastSymbol]);
            *output++ = channels[i % 3];
        }
    }
    return 0;
}
