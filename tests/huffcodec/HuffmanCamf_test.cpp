#include "huffcodec/HuffmanCamf.h"

#include <gmock/gmock.h>

#include <random>

#include "tests/huffcodec/Bits.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

// 0000 to 0111 for the categories 0 to 7, and 1000 with three zeros for category 8.
constexpr uint16_t Codes[9] = {0, 1, 2, 3, 4, 5, 6, 7, 8}, Lengths[9] = {4, 4, 4, 4, 4, 4, 4, 4, 7};

std::vector<uint8_t> Decode(const std::vector<uint8_t>& coded, uint32_t count, uint16_t initialValue,
                            const uint16_t* lengths = Lengths) {
    std::vector<uint8_t> output(CamfBytes, 99);
    EXPECT_EQ(
        HuffmanDecodeCAMF_forWq5(coded.data(), reinterpret_cast<int8_t*>(output.data()), 0, 5, count, initialValue, 0,
                                 0, 0, Codes, lengths, nullptr, static_cast<uint32_t>(coded.size())),
        0);
    return output;
}

TEST(HuffmanDecodeCamf, GivesBackWhatWasCoded) {
    std::mt19937 random(1);
    std::vector<uint8_t> expected(CamfBytes);
    std::generate(expected.begin(), expected.end(), random);
    const uint16_t lengths[9] = {4, 4, 4, 4, 4, 4, 4, 4, 4};
    EXPECT_TRUE(Decode(CodeBytes(expected), CamfBytes, 0, lengths) == expected);
}

TEST(HuffmanDecodeCamf, StopsWhereDataEndsOrBreaksAndFillsUpWithZeros) {
    struct {
        const char* coded;
        uint32_t count;
        std::vector<uint8_t> bytes;
        const char* message;
    } const cases[] = {
        {"0111 1100100 0110 001101", 2, {44, 250}, ""},  // 200 + 100 - 50, modulo 256
        {"1000000 11111111 0", 1, {199}, ""},
        {"0001 1 0001 1 0010 11", 100, {201, 202, 205}, ""},  // the data ends
        {"0001 1 1111 0001 100", 100, {201}, "Illegal Category is detected\nCategory:-1, Data:0x1F8C0000, BitPos:5\n"},
        {"0001 1000", 0, {}, ""},
    };
    for (auto [coded, count, expected, message] : cases) {
        testing::internal::CaptureStdout();
        const std::vector<uint8_t> output = Decode(Bits(coded), count, 200);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), message);
        expected.resize(CamfBytes);
        EXPECT_TRUE(output == expected) << coded;
    }
}

TEST(HuffmanDecodeCamf, RefusesMoreThanTheOutputHolds) {
    int8_t untouched = 99;
    EXPECT_EQ(HuffmanDecodeCAMF_forWq5("", &untouched, 0, 5, CamfBytes + 1, 0, 0, 0, 0, Codes, Lengths, nullptr, 1),
              -1);
    EXPECT_EQ(untouched, 99);
}

}  // namespace
