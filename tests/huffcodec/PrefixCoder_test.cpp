/*
 * Checks how prefix codes are built, exported, imported, printed and used to code and decode, for
 * the two classes VRFHuffman and FHuffman. Tests that make their own table add statistics first
 * and then call BuildTable; others hand over finished entries through ImportTable or BuildTable.
 * The small example with the counts 5, 2 and 1 returns in the listing test. Random input comes
 * from generators with a fixed seed, so a failure can be repeated.
 */
#include "huffcodec/PrefixCoder.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

#include "huffcodec/FHuffman.h"
#include "huffcodec/VRFHuffman.h"
#include "tests/huffcodec/Bits.h"

namespace {

using testing::ElementsAre;

// A table entry keeps the code length in the top 5 bits and the code, right-aligned, in the low
// 27. Entry(2, 1) is 0x10000001 and means the code 01; a symbol without a code has the entry 0.
constexpr uint32_t Entry(uint32_t length, uint32_t code) { return length << 27 | code; }

TEST(PrefixCoder, GivesRareSymbolsLongCodes) {
    struct {
        std::vector<uint32_t> counts, entries;
    } const cases[] = {
        {{5, 2, 1, 0}, {Entry(1, 1), Entry(2, 0), Entry(2, 1), 0}},
        // Equally rare symbols: the order in which they are joined is part of the format.
        {{1, 1, 1, 1, 1}, {Entry(3, 0), Entry(2, 1), Entry(2, 2), Entry(2, 3), Entry(3, 1)}},
        {{0, 9}, {0, 0}},  // nothing to tell apart
    };
    for (const auto& [counts, entries] : cases) {
        VRFHuffman coder(8);
        EXPECT_EQ(coder.GetCompressionRatio(), 0);
        coder.AddSymbolStatistics(counts.data(), static_cast<uint32_t>(counts.size()));
        // With a single symbol in use BuildTable still succeeds, but that symbol gets no code and
        // its entry stays 0.
        ASSERT_TRUE(coder.BuildTable());
        std::vector<uint32_t> exported(entries.size());
        EXPECT_EQ(coder.ExportTable(exported.data(), static_cast<uint32_t>(exported.size())), exported.size());
        EXPECT_EQ(exported, entries);
    }
    VRFHuffman coder(8);
    const uint32_t counts[] = {5, 2, 1};
    coder.AddSymbolStatistics(counts, 3);
    coder.BuildTable();
    // Eight symbols of 8 bits are 64 bits; coded they take 5 * 1 + 2 * 2 + 1 * 2 = 11.
    EXPECT_DOUBLE_EQ(coder.GetCompressionRatio(), 64. / 11);
    FHuffman general(8);
    const uint32_t symbols[] = {0, 1, 0, 1, 0, 2, 0, 0};
    general.AddSymbolStatistics(symbols, 8);
    EXPECT_DOUBLE_EQ(general.BuildTable(), 64. / 11);
}

// Counts that grow like Fibonacci's numbers make the longest codes.
TEST(PrefixCoder, RefusesCodesThatNoTableCanHold) {
    // Each count is joined with the sum of the smaller ones, so n symbols give a longest code of n
    // - 1 bits. 28 symbols just fill the 27 bits that an entry has for a code; a 29th is one too
    // many.
    std::vector<uint32_t> counts = {1, 1};
    while (counts.size() < 28) counts.push_back(counts.end()[-1] + counts.end()[-2]);
    VRFHuffman coder(8);
    coder.AddSymbolStatistics(counts.data(), 28);
    EXPECT_TRUE(coder.BuildTable());
    counts.push_back(counts.end()[-1] + counts.end()[-2]);
    coder.ClearTable();
    coder.AddSymbolStatistics(counts.data(), 29);
    EXPECT_FALSE(coder.BuildTable());

    const uint32_t tooLong[] = {Entry(1, 0), Entry(28, 1)};
    EXPECT_FALSE(coder.ImportTable(tooLong, 2));
}

TEST(PrefixCoder, CodesAndDecodesInPieces) {
    std::mt19937 random(1);
    std::geometric_distribution<uint16_t> rare(0.02);
    std::vector<uint16_t> symbols(5000);
    std::generate(symbols.begin(), symbols.end(), [&] { return rare(random) % 1024; });
    FHuffman coder(10);
    coder.AddTableData(symbols.data(), 5000);
    const double ratio = coder.BuildTable();

    std::vector<uint8_t> coded;
    uint32_t done, written, consumed, produced;
    coder.EncodeStart();
    for (uint32_t next = 0; next < symbols.size(); next += done) {
        uint8_t piece[7];
        const uint32_t room = 4 + random() % 4;
        coder.Encode(&symbols[next], static_cast<uint32_t>(symbols.size()) - next, done, piece, room, written);
        ASSERT_TRUE(done > 0 && written <= room);
        coded.insert(coded.end(), piece, piece + written);
    }
    uint8_t last;
    // A call without symbols writes out the bits that do not fill a byte yet; one byte is room
    // enough for them.
    coder.Encode(symbols.data(), 0, done, &last, 1, written);
    coded.insert(coded.end(), &last, &last + written);
    EXPECT_NEAR(5000 * 10 / ratio / 8, static_cast<double>(coded.size()), 1);

    std::vector<uint16_t> decoded(symbols.size());
    coder.DecodeStart();
    uint32_t next = 0;
    for (uint32_t position = 0; position < coded.size(); position += consumed, next += produced) {
        // The piece is a copy of its exact size, 0 to 8 bytes, so a read past its end does not
        // find the next coded bytes there.
        const std::vector<uint8_t> piece(&coded[position],
                                         std::min(&coded[position] + random() % 9, coded.data() + coded.size()));
        coder.Decode(piece.data(), static_cast<uint32_t>(piece.size()), consumed, &decoded[next],
                     std::min<uint32_t>(random() % 20, 5000 - next), produced);
    }
    // The coder may have taken in the last byte while the output had no room left, so the rest is
    // fetched without input. next is not moved on, hence the sum below.
    coder.Decode(coded.data(), 0, consumed, &decoded[next], 5000 - next, produced);
    EXPECT_EQ(next + produced, 5000u);
    EXPECT_EQ(decoded, symbols);
}

TEST(PrefixCoder, PacksThreeSymbolsInAWord) {
    const uint32_t words[] = {1023 << 20 | 5 << 10 | 5, 5 << 20 | 1023 << 10 | 0};
    VRFHuffman coder(10);
    coder.AddTableData10(words, 2);
    EXPECT_THAT((std::array{coder.GetDistTable()[0], coder.GetDistTable()[5], coder.GetDistTable()[1023]}),
                ElementsAre(1, 3, 2));
    ASSERT_TRUE(coder.BuildTable());  // 00, 1, 01

    uint8_t output[2];
    uint32_t done, written, flushed;
    coder.Encode10(words, 2, done, output, 2, written);
    EXPECT_EQ(done, 0u) << "not started";
    coder.EncodeStart();
    // The first word codes to 4 bits, which the coder keeps to itself; the second would bring them
    // to 9, and a full byte has nowhere to go.
    coder.Encode10(words, 2, done, output, 0, written);
    EXPECT_EQ(done, 1u) << "no room for the second word";
    coder.Encode10(words + 1, 1, done, output, 2, written);
    coder.EncodeFlush(output + written, 1, flushed);
    EXPECT_EQ((std::vector<uint8_t>{output, output + written + flushed}), Bits("01 1 1  1 01 00"));
}

// What does not belong to any code ends the decoding; a table without codes decodes nothing.
TEST(PrefixCoder, StopsAtWhatItCannotDecode) {
    // With the codes 1 and 01 this gives the symbols 0, 1, 0, and then 00 begins no code. In the
    // second table only the low bits within the length count: 7 with length 1 is the code 1.
    const std::vector<uint8_t> data = Bits("1 01 1 001 10000000");
    struct {
        std::vector<uint32_t> table;
        std::vector<uint8_t> symbols;
    } const cases[] = {
        {{Entry(1, 1), Entry(2, 1), 0}, {0, 1, 0}},
        {{Entry(1, 7), Entry(2, 0xFFFFFD), 0}, {0, 1, 0}},  // longer than they say
        {{0, 0, 0}, {}},
        {{}, {}},
    };
    for (const auto& [table, symbols] : cases) {
        VRFHuffman coder(8);
        coder.ImportTable(table.data(), static_cast<uint32_t>(table.size()));
        uint8_t output[20];
        uint32_t consumed, produced;
        coder.Decode(data.data(), static_cast<uint32_t>(data.size()), consumed, output, 20, produced);
        EXPECT_EQ((std::vector<uint8_t>{output, output + produced}), symbols);
    }
}

TEST(PrefixCoder, SurvivesAnyTable) {
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        // Up to 1099 entries are more than the 1024 symbols of 10 bits, and the codes may clash or
        // exceed their length. Decoding must still stay within the input and the symbol range.
        std::vector<uint32_t> table(random() % 1100);
        for (uint32_t& entry : table) entry = Entry(random() % 28, random() % (1 << 27));
        std::vector<uint8_t> data(random() % 1000);
        std::generate(data.begin(), data.end(), random);
        FHuffman coder(10);
        EXPECT_TRUE(coder.BuildTable(table.data(), static_cast<uint32_t>(table.size())));
        std::vector<uint16_t> symbols(random() % 2000);
        uint32_t consumed, produced;
        coder.Decode(data.data(), static_cast<uint32_t>(data.size()), consumed, symbols.data(),
                     static_cast<uint32_t>(symbols.size()), produced);
        ASSERT_LE(consumed, data.size());
        ASSERT_TRUE(std::all_of(symbols.begin(), symbols.begin() + produced, [](int symbol) { return symbol < 1024; }));
    }
}

TEST(PrefixCoder, ListsItsCodes) {
    FHuffman coder(8);
    // The counts are 5, 2 and 1 again. Codes of equal length go by symbol number, so the line
    // feed, 0x0A, gets 00 and 'B' gets 01, although 'B' is more frequent.
    coder.AddTableData("AAAAABB\n", 8);
    coder.BuildTable();
    testing::internal::CaptureStdout();
    coder.PrintCodes();
    coder.PrintDecodeTree();
    FHuffman(8).PrintDecodeTree();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "0x000A     =      0 /  2 / 00\n"
              "0x0042 'B' =      0 /  2 / 01\n"
              "0x0041 'A' =      0 /  1 / 1\n"
              "00 /  2 / 0A    \n"
              "01 /  2 / 42 'B'\n"
              "1  /  1 / 41 'A'\n"
              "Bad decode tree/table!");
}

}  // namespace
