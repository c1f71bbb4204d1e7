#pragma once

#include <array>
#include <cstdint>

#include "huffcodec/BitReader.h"

// Samples are stored as differences. A prefix code tells the category of a difference, which is the number of its
// bits; these follow. The upper half of a category's values stand for themselves, the lower half for the negative
// differences from 1 - 2^category on.

// The top bits of a byte, 0 for a count below 1.
constexpr uint8_t getCodeMask(int count) { return static_cast<uint8_t>(count > 0 ? 0xFF00 >> count : 0); }

// The difference of a category; the window begins with its bits.
constexpr int calcDcValue(uint32_t window, int category) {
    const int value = static_cast<int>(uint64_t{window} >> (32 - category));
    return window >> 31 ? value : value + 1 - (1 << category);
}

struct Category {
    int number = 0;
    int codeBits = 0;  // 0 and 0: there is no such code
};

// Knows what to do from the next `IndexBits` bits: as many as a code and the first bit of its difference have.
template <int IndexBits>
class DifferenceCode {
public:
    // `judge` tells the category of a 32-bit window that begins with a code.
    template <class Judge>
    explicit DifferenceCode(const Judge& judge) {
        for (uint32_t i = 0; i < m_entries.size(); ++i) {
            const uint32_t window = i << (32 - IndexBits);
            const Category category = judge(window);
            const int bits = category.number + category.codeBits;
            const int difference = calcDcValue(window << category.codeBits, category.number);
            const int both = static_cast<int>(uint64_t{window} >> (32 - bits));
            m_entries[i] = {static_cast<uint8_t>(bits), static_cast<int16_t>(difference - both)};
        }
    }

    // Takes the next difference, modulo 2^16. False when no code begins with the next bits.
    bool Next(BitReader& data, int& difference) const {
        const uint64_t window = data.Window();
        const Entry& entry = m_entries[window >> (64 - IndexBits)];
        if (entry.bits == 0) return false;
        data.Skip(entry.bits);
        difference = static_cast<int>(window >> (64 - entry.bits)) + entry.offset;
        return true;
    }

    // The same from a window of bits. Answers how many the difference and its code had; 0 when there is no code.
    int Take(uint64_t& window, uint16_t& difference) const {
        const Entry& entry = m_entries[window >> (64 - IndexBits)];
        difference = static_cast<uint16_t>((window >> (64 - entry.bits) % 64) + entry.offset);
        window <<= entry.bits;
        return entry.bits;
    }

private:
    struct Entry {
        uint8_t bits = 0;    // of code and difference; 0 when no code begins like this
        int16_t offset = 0;  // makes code and difference, read as one number, the difference
    };
    std::array<Entry, 1 << IndexBits> m_entries;
};
