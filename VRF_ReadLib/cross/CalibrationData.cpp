/*
 * Turns the differently coded calibration sections into one zero-padded buffer.
 * DecodeCalibrationData reads the fixed fields, picks the coding by type and hands its reader on
 * at the place it has reached, so the helpers must take their fields in file order. Type 5 goes to
 * huffcodec, type 4 is decoded here, and other types are unscrambled. Each helper fills a buffer
 * of its own and moves it into `data` at the end.
 */
#include "VRF_ReadLib/cross/CalibrationData.h"

#include <algorithm>
#include <new>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"
#include "VRF_ReadLib/cross/FieldReader.h"

namespace {

constexpr size_t EngineBytes = 8764600;   // what an engine looks at
constexpr size_t PackedBytes = 10240000;  // room for packed 12-bit values

ZeroedBytes RoomFor(size_t size) {
    ZeroedBytes bytes(size);
    if (bytes.size() == 0) throw std::bad_alloc();
    return bytes;
}

// Bytes coded as differences; huffcodec knows how.
int DecodeBytes(const UnManagedDll& huffcodec, uint32_t headerWord, uint32_t count, FieldReader head,
                ZeroedBytes& data) {
    const auto initial = head.Next<uint16_t>();
    const auto second = head.Next<uint16_t>();
    const auto words = head.Next<uint32_t, 2>();
    const auto table = head.Next<uint16_t, 14>();
    const auto codedSize = head.Next<uint32_t>();
    if (count > EngineBytes) return -1;
    if (codedSize > head.Rest().size()) return -3;

    uint16_t codes[9], lengths[9];
    for (int i = 0; i < 9; ++i) {
        // An entry holds a code in its top 4 bits and the code's length in its lowest 4: 0xC004 is
        // code 12, length 4.
        codes[i] = table[i] >> 12;
        lengths[i] = table[i] & 15;
    }
    ZeroedBytes decoded = RoomFor(EngineBytes);
    const int answer = dllExecuteHuffmanDecodeCAMF_forWq5(
        huffcodec, head.Rest().data(), reinterpret_cast<int8_t*>(decoded.data()), headerWord, 5u, count, initial,
        second, words[0], words[1], codes, lengths, nullptr, codedSize);
    if (answer == 0) data = std::move(decoded);
    return answer;
}

// The 32 bits from `position` on; bits past the end are 0.
uint32_t Window(std::span<const uint8_t> bytes, uint64_t position) {
    uint64_t window = 0;
    // Five bytes, because 32 bits that start inside a byte reach into a fifth: from bit 11, bytes
    // 1 to 5 are read and shifted by 5, and the cast drops the 3 bits in front.
    for (uint64_t i = position / 8; i < position / 8 + 5; ++i) window = window << 8 | (i < bytes.size() ? bytes[i] : 0);
    return static_cast<uint32_t>(window >> (8 - position % 8));
}

// 12-bit values coded as differences to the value two columns to the left, or two rows above. They end up packed, most
// significant bit first, in 16-bit words of the file's byte order. A bad code or value ends the decoding.
int DecodePackedValues(uint32_t meaningfulBytes, FieldReader head, bool bigEndian, ZeroedBytes& data) {
    const int initial = head.Next<uint16_t>();
    head.Next<uint16_t>();
    const auto columns = head.Next<uint32_t>();
    const auto rows = head.Next<uint32_t>();
    const auto table = head.Next<uint16_t, 14>();
    head.Next<uint32_t>();
    const std::span<const uint8_t> coded = head.Rest();

    constexpr uint64_t mostValues = PackedBytes / 3 * 2;
    // Each count is bounded by itself too, as 0 columns would let any number of rows through the
    // product.
    if (columns > mostValues || rows > mostValues || uint64_t{columns} * rows > mostValues) return -1;
    ZeroedBytes decoded = RoomFor(PackedBytes);
    // Whole words only: 3 values are 36 bits, so 2 words, and their last 4 bits are dropped.
    const uint64_t size = std::min<uint64_t>(uint64_t{columns} * rows * 12 / 16, meaningfulBytes / 2) * 2;

    uint64_t nibble = 0;
    auto append = [&](int value) {
        for (int shift = 8; shift >= 0; shift -= 4, ++nibble) {
            const uint64_t address = nibble / 2;
            // 0xABC and 0xDEF fill the bytes AB CD EF; with `bigEndian` neighbours change places,
            // so CD AB comes first. `size` is even, which keeps the neighbour in range too.
            if (address < size) decoded.data()[address ^ bigEndian] |= (value >> shift & 15) << (nibble % 2 ? 0 : 4);
        }
    };
    // A return in here leaves both loops at once; the values so far are still handed out, with
    // answer 0.
    auto decode = [&] {
        uint64_t position = 0;
        int above[2][2] = {{initial, initial}, {initial, initial}};  // columns 0 and 1 of the last two rows
        for (uint32_t row = 0; row < rows; ++row) {
            int left[2] = {above[row % 2][0], above[row % 2][1]};
            for (uint32_t column = 0; column < columns; ++column) {
                const uint32_t window = Window(coded, position);
                // Codes stand left-aligned: 0x6003 has length 3 and matches a window that begins
                // with 011. An unusable length also stops the search, before it can become an
                // undefined shift, and is refused below.
                const auto* entry = std::find_if(table.begin(), table.begin() + 13, [&](uint16_t code) {
                    const int length = code & 15;
                    return length < 1 || length > 12 || ((window ^ uint32_t{code} << 16) >> (32 - length)) == 0;
                });
                const int category = static_cast<int>(entry - table.begin());
                const int length = *entry & 15;
                if (category == 13 || length < 1 || length > 12 || position >= coded.size() * 8) return;
                position += category + length;

                int difference = 0;
                if (category > 0) {
                    // Takes the `category` bits behind the code. With 3 bits, 101 is 5, while 010
                    // lies below 4 and becomes 2 + 1 - 8 = -5.
                    difference = static_cast<int>(window << length >> (32 - category));
                    if (difference < 1 << (category - 1)) difference += 1 - (1 << category);
                }
                int& value = left[column % 2];
                value += difference;
                if (value > 4095) return;
                value &= 4095;
                if (column < 2) above[row % 2][column] = value;
                append(value);
            }
        }
    };
    decode();
    data = std::move(decoded);
    return 0;
}

// The third header word starts a keystream in which each state follows from the one before, so a
// skipped byte would spoil the rest.
int Unscramble(FieldReader head, ZeroedBytes& data) {
    uint32_t state = head.Next<uint32_t, 3>()[2];
    const std::span<const uint8_t> scrambled = head.Rest();
    ZeroedBytes plain = RoomFor(std::max(scrambled.size(), EngineBytes));
    std::transform(scrambled.begin(), scrambled.end(), plain.data(), [&](uint8_t byte) {
        state = (state * KEYSTREAM_MULTIPLIER + KEYSTREAM_ADDEND) % KEYSTREAM_MODULUS;
        return static_cast<uint8_t>(byte ^ uint64_t{state} * 16 / (KEYSTREAM_MODULUS / 16));
    });
    data = std::move(plain);
    return 0;
}

}  // namespace

int DecodeCalibrationData(const UnManagedDll& huffcodec, std::span<const uint8_t> section, bool bigEndian,
                          ZeroedBytes& data) {
    // Both sizes include the 16 bytes up to the reader's hand-over: 16 + 44 and 16 + 12.
    constexpr size_t differencesHead = 60, scrambledHead = 28;
    FieldReader head(section, bigEndian);
    head.Next<uint32_t>();  // the identifier
    const auto headerWord = head.Next<uint32_t>();
    const auto type = head.Next<uint32_t>();
    const bool differences = type == 4 || type == 5;
    if (section.size() < (differences ? differencesHead : scrambledHead)) return -3;
    if (!differences) {
        head.Next<uint32_t>();
        return Unscramble(head, data);
    }
    const auto length = head.Next<uint32_t>();
    return type == 5 ? DecodeBytes(huffcodec, headerWord, length, head, data)
                     : DecodePackedValues(length, head, bigEndian, data);
}
