#include "huffcodec/Huffman06.h"

#include <gmock/gmock.h>

#include "tests/huffcodec/Bits.h"

namespace {

using testing::Each;
using testing::ElementsAre;

// Two rows of two pixels with the symbols 0 to 3, and what becomes of them.
struct Picture {
    // 1, 01, 001, 000
    std::vector<uint32_t> codeTable = {1u << 27 | 1, 2u << 27 | 1, 3u << 27 | 1, 3u << 27 | 0};
    std::vector<int16_t> deltaTable = {0, 5, -2, 32767};
    std::vector<uint8_t> coded = Bits("01 1 001  001 001 1 000  000 000 01  01 1 1");
    std::vector<uint32_t> rowOffsets = {0, 2, 4};
    std::vector<uint16_t> symbols = std::vector<uint16_t>(6, 9);
    std::vector<int16_t> output = std::vector<int16_t>(12, 99);

    void Decode(int rgbOutput = 1, int symbolBits = 2) {
        std::vector<uint8_t> row(2);
        EXPECT_EQ(HuffmanDecode06(coded.data(), 2, static_cast<uint32_t>(rowOffsets.size() - 1), symbolBits,
                                  codeTable.data(), rowOffsets.data(), deltaTable.data(), rgbOutput, symbols.data(),
                                  row.data(), 6, static_cast<int>(codeTable.size()), output.data()),
                  0);
    }
};

TEST(HuffmanDecode06, AddsDifferencesAlongARow) {
    Picture picture;
    picture.Decode();
    EXPECT_THAT(picture.output, ElementsAre(5, 0, -2, 3, -2, -2, 32767, 32767, 5, -32764, 32767, 5));
}

TEST(HuffmanDecode06, GivesSymbolsOnly) {
    Picture picture;
    picture.rowOffsets = {0, 2};
    picture.Decode(0);
    EXPECT_THAT(picture.symbols, ElementsAre(1, 0, 2, 2, 2, 0));
    EXPECT_THAT(picture.output, Each(99));
}

TEST(HuffmanDecode06, KeepsOldSymbolsWhereARowEnds) {
    Picture picture;
    picture.rowOffsets = {0, 2, 3};
    picture.Decode();
    EXPECT_THAT(picture.symbols, ElementsAre(3, 3, 1, 2, 2, 0));
}

TEST(HuffmanDecode06, DoesNothingWithBentTables) {
    Picture backwards, longCode, wideSymbols;
    backwards.rowOffsets = {2, 0, 4};
    longCode.codeTable[0] = 28u << 27;
    backwards.Decode();
    longCode.Decode();
    wideSymbols.Decode(1, 40);
    for (const Picture& picture : {backwards, longCode, wideSymbols}) EXPECT_THAT(picture.output, Each(99));
}

}  // namespace
