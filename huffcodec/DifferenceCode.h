#pragma once

#include <array>
#include <cstdint>

#include "huffcodec/BitReader.h"

// Samples are stored as differences. A prefix code tells the category of a difference, which is the number of its
// bits; these follow. The upper half of a category's values stand for themselves, the lower half for the negative
// differences from 1 - 2^category on.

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
            const uint32_t code = (window >> 1 >> (31 - category.codeBits)) << category.number;
            const bool negative = window << category.codeBits >> 31 == 0;
            const uint32_t lowest = negative ? (1u << category.number) - 1 : 0;
            m_entries[i] = {static_cast<uint8_t>(category.number + category.codeBits),
                            static_cast<int16_t>(0 - code - lowest)};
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

private:
    struct Entry {
        uint8_t bits = 0;    // of code and difference; 0 when no code begins like this
        int16_t offset = 0;  // makes code and difference, read as one number, the difference
    };
    std::array<Entry, 1 << IndexBits> m_entries;
};
