#include "huffcodec/HuffmanLens.h"

#include "huffcodec/VRFHuffman.h"

namespace {

// A header that nobody reads, the code table, the coded text, the length of the text and 28 bytes more.
constexpr uint32_t TableOffset = 112;
constexpr uint32_t CodedOffset = TableOffset + 256 * 4;
constexpr uint32_t TrailerBytes = 32;
constexpr uint32_t SpareBytes = 4;  // that may follow the last code

}  // namespace

int HuffmanDecodeLens(const void* block, uint32_t blockBytes, void* output) {
    if (blockBytes < CodedOffset + TrailerBytes + SpareBytes) return -1;
    const uint8_t* bytes = static_cast<const uint8_t*>(block);
    uint32_t table[256], length;
    std::memcpy(table, bytes + TableOffset, sizeof table);
    std::memcpy(&length, bytes + blockBytes - TrailerBytes, sizeof length);

    VRFHuffman coder(8);
    if (!coder.ImportTable(table, 256)) return -1;
    const uint32_t codedBytes = blockBytes - CodedOffset - TrailerBytes;
    uint32_t consumed, produced;
    coder.Decode(bytes + CodedOffset, codedBytes, consumed, static_cast<uint8_t*>(output), length, produced);
    return consumed < codedBytes - SpareBytes ? -1 : 0;
}
