/*
 * Checks DecodeCalibrationData, which turns a section of a file into a buffer of fixed size padded
 * with zeros. Type 4 sections hold coded differences that become packed twelve-bit values, type 5
 * sections hold data for a decoder, and a section with type 0 is unscrambled with a keystream.
 * Section, Coded and Packed write such input bit by bit. A section that is refused leaves the
 * buffer empty, while damage inside the code merely ends the decoding.
 */
#include "VRF_ReadLib/cross/CalibrationData.h"

#include <gmock/gmock.h>

#include <bit>
#include <vector>

#include "BuildSettings.h"
#include "tools/camera/ByteWriter.h"

namespace {

constexpr size_t EngineBytes = 8764600;

// A section: its head, then a stream of bits.
struct Section : ByteWriter {
    using ByteWriter::ByteWriter;
    // Unused low bits of the last byte; at 0 the next bit opens a new byte.
    int freeBits = 0;

    // Writes the lowest count bits, highest first: 15 in 4 bits fills a new byte as 0xF0.
    void Bits(uint32_t value, int count) {
        while (count-- > 0) {
            if (freeBits == 0) Zeros(1), freeBits = 8;
            const uint8_t bit = (value >> count & 1) << --freeBits;
            Set(Size() - 1, static_cast<uint8_t>(Get().back() | bit));
        }
    }
    // The category is the bit length of the magnitude. Negative values are shifted up so that
    // their top bit is 0: 3 is written as 2 and then 11, -3 as 2 and then 00. Zero has category 0
    // and no further bits.
    void Difference(int value) {
        const int category = std::bit_width(static_cast<uint32_t>(std::abs(value)));
        Bits(category, 4);
        Bits(value > 0 ? value : value + (1 << category) - 1, category);
    }
};

// The table gives category i the four bits i.
Section Coded(std::endian order, uint32_t type, uint32_t length, uint32_t columns, uint32_t rows, uint32_t size) {
    Section section(order);
    for (uint32_t word : {0u, 0u, type, length}) section.Put(word);
    section.Put(uint16_t{100}).Put(uint16_t{0}).Put(columns).Put(rows);
    // An entry has its code in the upper bits and the code's length, 4, in the lower ones:
    // category 5 is 0x5004. The last entry is 0, so the four bits 13 to 15 stand for nothing.
    for (int i = 0; i < 14; ++i) section.Put(static_cast<uint16_t>(i < 13 ? i << 12 | 4 : 0));
    section.Put(size);
    return section;
}

Section Packed(std::endian order, uint32_t meaningful, uint32_t columns, uint32_t rows) {
    return Coded(order, 4, meaningful, columns, rows, 0);
}

std::vector<uint8_t> Start(const ZeroedBytes& data, size_t count) { return {data.data(), data.data() + count}; }

TEST(CalibrationData, PacksTwelveBitValues) {
    // Predicted from the start value, from two columns to the left, and from two rows above.
    const int rows[3][4] = {{0x123, 0x456, 0x789, 0xABC}, {1, 2, 3, 4}, {0xFFF, 0, 0x800, 0x7FF}};
    for (std::endian order : {std::endian::little, std::endian::big}) {
        const bool bigEndian = order == std::endian::big;
        Section section = Packed(order, 16, 4, 3);
        for (int y = 0; y < 3; ++y) {
            for (int x = 0; x < 4; ++x) {
                // In the first row the third value is coded as 0x789 - 0x123, while the first two
                // are coded against 100.
                section.Difference(rows[y][x] - (x >= 2 ? rows[y][x - 2] : y >= 2 ? rows[y - 2][x] : 100));
            }
        }
        // Two values fill three bytes. Twelve values make 18 bytes, but the head calls 16
        // meaningful, so the final 07 FF turns to zero.
        std::vector<uint8_t> expected = {0x12, 0x34, 0x56, 0x78, 0x9A, 0xBC, 0x00, 0x10, 0x02,
                                         0x00, 0x30, 0x04, 0xFF, 0xF0, 0x00, 0x80, 0,    0};  // 16 count
        if (bigEndian) {
            for (size_t i = 0; i < expected.size(); i += 2) std::swap(expected[i], expected[i + 1]);
        }
        ZeroedBytes data;
        ASSERT_EQ(DecodeCalibrationData({}, section.Get(), bigEndian, data), 0);
        EXPECT_EQ(data.size(), 10240000u);
        EXPECT_EQ(Start(data, 18), expected);
    }
}

TEST(CalibrationData, UnscramblesAndPadsWithZeros) {
    ByteWriter section;
    section.Zeros(24).Put(uint32_t{77});
    uint64_t state = 77;
    for (uint8_t plain : {1, 2, 3}) {
        // The state advances before a byte is made, so the start value itself is never used as a
        // key. XOR undoes itself, which gives back 1, 2, 3.
        state = (state * KEYSTREAM_MULTIPLIER + KEYSTREAM_ADDEND) % KEYSTREAM_MODULUS;
        const uint8_t key = 16 * state / (KEYSTREAM_MODULUS / 16);
        section.Bytes({{static_cast<uint8_t>(plain ^ key)}});
    }
    ZeroedBytes data;
    ASSERT_EQ(DecodeCalibrationData({}, section.Get(), false, data), 0);
    EXPECT_EQ(data.size(), EngineBytes);
    EXPECT_EQ(Start(data, 5), (std::vector<uint8_t>{1, 2, 3, 0, 0}));
}

TEST(CalibrationData, RefusesWhatCannotBe) {
    constexpr std::endian order = std::endian::little;
    // Several cases miss by one byte: the keystream's start ends at byte 28 and a full head at 60.
    // 0x10000 times 0x10000 would wrap to 0 in 32 bits, and zero columns make the product 0
    // however many rows there are.
    struct {
        const char* what;
        std::vector<uint8_t> section;
        int answer;
    } const cases[] = {
        {"nothing", {}, -3},
        {"no place for the keystream's start", std::vector<uint8_t>(27), -3},
        {"a cut head", ByteWriter().Zeros(8).Put(uint32_t{4}).Zeros(47).Get(), -3},
        {"more bytes than the engine looks at", Coded(order, 5, EngineBytes + 1, 0, 0, 0).Get(), -1},
        {"coded data past the end", Coded(order, 5, 1, 0, 0, 1).Get(), -3},
        {"no decoder", Coded(order, 5, 1, 0, 0, 0).Get(), 4},
        {"too many values", Packed(order, 0, 0x10000, 0x10000).Get(), -1},
        {"more rows than values", Packed(order, 0, 0, 0xFFFFFFFF).Get(), -1},
    };
    for (const auto& [what, section, answer] : cases) {
        ZeroedBytes data;
        EXPECT_EQ(DecodeCalibrationData({}, section, false, data), answer) << what;
        EXPECT_EQ(data.size(), 0u) << what;
    }
}

// The values before the damage stay, the rest is zero.
TEST(CalibrationData, StopsWhereTheCodeEndsOrBreaks) {
    Section cut = Packed(std::endian::little, 1000, 100, 100);
    Section broken = cut, tooLarge = cut;
    for (Section* section : {&cut, &broken, &tooLarge}) section->Difference(0x123 - 100);
    // No category has this code.
    broken.Bits(15, 4);
    // The second value is predicted from 100, and 100 + 4095 no longer fits twelve bits.
    tooLarge.Difference(4095);
    for (const Section& section : {cut, broken, tooLarge}) {
        ZeroedBytes data;
        ASSERT_EQ(DecodeCalibrationData({}, section.Get(), false, data), 0);
        EXPECT_EQ(Start(data, 2), (std::vector<uint8_t>{0x12, 0x30}));
        EXPECT_EQ(data.data()[999], 0);
    }
}

}  // namespace
