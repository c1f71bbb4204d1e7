/*
 * Hands arbitrary blocks to HuffmanDecodeLens, which turns a coded lens text back into characters.
 * The seed is made by coding a short text with VRFHuffman and laying out its table, code and
 * trailer as the decoder takes them.
 */
#include "huffcodec/HuffmanLens.h"

#include <string_view>

#include "VRF_ReadLib/cross/FieldReader.h"
#include "fuzz/FuzzTarget.h"
#include "huffcodec/VRFHuffman.h"
#include "tools/camera/ByteWriter.h"

std::vector<std::vector<uint8_t>> Seeds() {
    constexpr std::string_view text = "1\nLens 50mm\n0.5\t-0.25\t0.125\n";
    VRFHuffman coder(8);
    coder.AddTableData(text.data(), static_cast<uint32_t>(text.size()));
    coder.BuildTable();
    uint32_t table[256], done, written, last;
    coder.ExportTable(table, 256);
    uint8_t coded[64];
    coder.EncodeStart();
    coder.Encode(text.data(), static_cast<uint32_t>(text.size()), done, coded, sizeof coded, written);
    coder.EncodeFlush(coded + written, 1, last);

    ByteWriter out;
    out.Zeros(112);
    for (uint32_t entry : table) out.Put(entry);
    // The last 32 bytes are the trailer, which begins with the length of the text, here 28; the
    // four zeros before it lie outside.
    out.Bytes({coded, written + last}).Zeros(4).Put(static_cast<uint32_t>(text.size())).Zeros(28);
    return {out.Take()};
}

// Callers have looked at the length of the text.
void RunCase(std::span<const uint8_t> input) {
    constexpr size_t trailer = 32, longestBlock = 1 << 20, longestText = 29999;
    // A shorter input has no whole trailer, and taking its last 32 bytes would not be allowed.
    if (input.size() < trailer || input.size() > longestBlock) return;
    const auto length = FieldReader(input.last(trailer), false).Next<uint32_t>();
    if (length > longestText) return;
    std::vector<char> text(length);
    HuffmanDecodeLens(input.data(), static_cast<uint32_t>(input.size()), text.data());
}
