/*
 * Packs differences between samples and their predictions into a bit stream. CodePlane and
 * CodeBytes form the differences; CodeWriter collects the bits in a 64-bit window. Reserve must
 * precede the Puts it covers, because Put stores without checking for room.
 */
#include "tools/camera/DifferenceCoder.h"

#include <bit>
#include <cstdlib>
#include <cstring>

namespace {

class CodeWriter {
public:
    // Must stand before any further `count` differences.
    void Reserve(size_t count) { m_aBytes.resize(m_uiUsed + count * 3 + 8); }

    // Stores whole words each time, as a branch for it would be guessed wrong too often.
    void Put(int difference) {
        const int bits = std::bit_width(static_cast<uint32_t>(std::abs(difference)));
        // A negative difference is stored with its top bit clear: 5 becomes 101, -5 becomes -5 + 7
        // = 2 or 010.
        const int value = difference + (difference >> 31 & ((1 << bits) - 1));
        m_iWaiting += 4 + bits;
        m_uiWindow |= static_cast<uint64_t>(bits << bits | value) << (64 - m_iWaiting);
        const uint64_t word = __builtin_bswap64(m_uiWindow);
        // Writes eight bytes even if few are complete; the 8 spare ones from Reserve take the
        // excess, and the next Put overwrites it.
        std::memcpy(m_aBytes.data() + m_uiUsed, &word, sizeof word);
        m_uiUsed += m_iWaiting / 8;
        m_uiWindow <<= m_iWaiting / 8 * 8;
        m_iWaiting %= 8;
    }

    std::vector<uint8_t> Finish() {
        // A last partial byte is in the buffer already and needs counting.
        m_aBytes.resize(m_uiUsed + (m_iWaiting > 0));
        m_aBytes.resize(m_aBytes.size() + 4);
        return std::move(m_aBytes);
    }

private:
    std::vector<uint8_t> m_aBytes;
    size_t m_uiUsed = 0;      // whole bytes
    uint64_t m_uiWindow = 0;  // the bits behind them, from the top
    unsigned m_iWaiting = 0;  // how many
};

}  // namespace

std::vector<uint8_t> CodePlane(std::span<const uint16_t> samples, int columns, uint16_t initial) {
    CodeWriter out;
    const ptrdiff_t rows = columns ? static_cast<ptrdiff_t>(samples.size()) / columns : 0;
    for (ptrdiff_t y = 0; y < rows; ++y) {
        const uint16_t* row = samples.data() + y * columns;
        out.Reserve(static_cast<size_t>(columns));
        for (int x = 0; x < columns && x < 2; ++x) out.Put(row[x] - (y < 2 ? initial : row[x - 2 * columns]));
        for (int x = 2; x < columns; ++x) out.Put(row[x] - row[x - 2]);
    }
    return out.Finish();
}

std::vector<uint8_t> CodeBytes(std::span<const uint8_t> bytes) {
    CodeWriter out;
    out.Reserve(bytes.size());
    uint8_t previous = 0;
    for (uint8_t byte : bytes) {
        // Wraps at 8 bits: from 250 to 5 the difference is 11, as 261 is 5 modulo 256.
        out.Put(static_cast<int8_t>(byte - previous));
        previous = byte;
    }
    return out.Finish();
}
