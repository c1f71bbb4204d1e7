#include "huffcodec/Huffman30.h"

#include <gmock/gmock.h>

#include <random>

#include "tests/huffcodec/Bits.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

using testing::ElementsAreArray;

TEST(HuffmanDecode30, GivesBackWhatWasCoded) {
    constexpr int Columns = 37, Rows = 11;
    constexpr uint16_t initialValues[3] = {5, 600, 4000};
    uint16_t codes[13], lengths[13];
    for (int i = 0; i < 13; ++i) codes[i] = CodeTableEntry(i) >> 4, lengths[i] = 4;

    std::mt19937 random(1);
    std::vector<uint16_t> expected(3 * Columns * Rows);
    std::generate(expected.begin(), expected.end(), [&] { return random() % 4096; });
    std::vector<uint8_t> coded;
    int32_t sizes[3];
    for (int i = 0; i < 3; ++i) {
        std::vector<uint16_t> samples;
        for (size_t n = i; n < expected.size(); n += 3) samples.push_back(expected[n]);
        const std::vector<uint8_t> plane = CodePlane(samples, Columns, initialValues[i]);
        sizes[i] = static_cast<int32_t>(plane.size());
        coded.resize((coded.size() + 15) / 16 * 16);
        coded.insert(coded.end(), plane.begin(), plane.end());
    }

    std::vector<uint16_t> numbers(expected.size());
    EXPECT_EQ(HuffmanDecode30(coded.data(), numbers.data(), Columns, Rows, sizes, codes, lengths, initialValues, false),
              0);
    EXPECT_EQ(numbers, expected);
    std::vector<float> floats(expected.size());
    EXPECT_EQ(HuffmanDecode30(coded.data(), floats.data(), Columns, Rows, sizes, codes, lengths, initialValues, true),
              0);
    EXPECT_THAT(floats, ElementsAreArray(expected));
}

TEST(HuffmanDecode30, EndsAPlaneThatBreaks) {
    // 1, 01, 001, ... for the categories 0 to 11. The 14th code would fit all others, but does not count.
    const uint16_t codes[14] = {0x800, 0x400, 0x200, 0x100, 0x80, 0x40, 0x20, 0x10, 8, 4, 2, 1, 1, 0};
    const uint16_t lengths[14] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 12, 1};
    constexpr uint16_t None = 1;
    struct {
        const char* what;
        const char* coded;
        std::vector<uint16_t> row;  // predicted from 3000
    } const cases[] = {
        {"the data ends", "001 01 01 1", {2998, 3001, None}},
        {"the largest sample", "000000000001 10001000111 1 1", {4095, 3000, 4095}},
        {"one above it", "1 000000000001 10001001000 1", {3000, None, None}},
        {"one below zero", "000000000001 00000000000 1 00000000001 0001000101", {953, 3000, None}},
        {"no such code", "1 000000000000 1111", {3000, None, None}},
    };
    for (const auto& [what, coded, row] : cases) {
        const std::vector<uint8_t> bytes = Bits(coded);
        const int32_t sizes[3] = {static_cast<int32_t>(bytes.size()), 0, -100};
        const uint16_t initialValues[3] = {3000, 0, 0};
        std::vector<uint16_t> output(18, None);
        EXPECT_EQ(HuffmanDecode30(bytes.data(), output.data(), 3, 2, sizes, codes, lengths, initialValues, false), 0);
        EXPECT_EQ((std::vector{output[0], output[3], output[6]}), row) << what;
        EXPECT_EQ(std::count(output.begin() + 9, output.end(), None), 9) << what;
    }
}

}  // namespace
