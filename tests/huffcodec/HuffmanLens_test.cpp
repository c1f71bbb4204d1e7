#include "huffcodec/HuffmanLens.h"

#include <gtest/gtest.h>

#include <string>

#include "huffcodec/VRFHuffman.h"
#include "tools/camera/ByteWriter.h"

namespace {

std::vector<uint8_t> Block(std::string_view text, uint32_t length, size_t spareBytes) {
    VRFHuffman coder(8);
    coder.AddTableData(text.data(), static_cast<uint32_t>(text.size()));
    coder.BuildTable();
    uint32_t table[256];
    coder.ExportTable(table, 256);
    std::vector<uint8_t> coded(text.size() + 1);
    uint32_t done, written, last;
    coder.EncodeStart();
    coder.Encode(text.data(), static_cast<uint32_t>(text.size()), done, coded.data(), 1000, written);
    coder.EncodeFlush(coded.data() + written, 1, last);
    coded.resize(written + last);

    ByteWriter block;
    block.Zeros(112);
    for (uint32_t entry : table) block.Put(entry);
    return block.Bytes(coded).Zeros(spareBytes).Put(length).Zeros(28).Take();
}

TEST(HuffmanDecodeLens, GivesBackTheTextOfAWholeBlock) {
    const std::string text = "35mm F1.4\n17 0.25 -1.5 0.75\n";
    struct {
        const char* what;
        std::vector<uint8_t> block;
        int answer;
    } const cases[] = {
        {"no spare bytes", Block(text, 28, 0), 0},
        {"four spare bytes", Block(text, 28, 4), 0},
        {"five spare bytes", Block(text, 28, 5), -1},
        {"more text promised than coded", Block(text, 30, 0), 0},
        {"no text", Block("", 0, 4), 0},
        {"coded data cut short", Block("", 0, 3), -1},
        {"no coded data", Block("", 0, 0), -1},
        {"a cut table", std::vector<uint8_t>(1000), -1},
        {"nothing", {}, -1},
    };
    for (const auto& [what, block, answer] : cases) {
        std::string decoded(text.size() + 2, '\0');
        EXPECT_EQ(HuffmanDecodeLens(block.data(), static_cast<uint32_t>(block.size()), decoded.data()), answer) << what;
        if (answer == 0 && block.size() > 1172) {
            EXPECT_EQ(decoded.substr(0, text.size()), text) << what;
        }
    }
}

}  // namespace
