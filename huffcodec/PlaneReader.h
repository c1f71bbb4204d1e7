#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cstdint>

#include "huffcodec/ReadAhead.h"

// The sample that a difference makes. It is coded as the difference to the one two columns to the left; in the first
// two columns, to the one two rows above; and in their first two rows, to the initial value.
inline uint16_t calcPixValueFromDc(int difference, const uint16_t* row, int x, const uint16_t (&above)[2]) {
    return static_cast<uint16_t>((x < 2 ? above[x] : row[x - 2]) + difference);
}

// Decodes one sensor plane row by row.
template <int IndexBits>
class PlaneReader {
public:
    enum class Stop { None, DataEnded, NoCategory, InvalidSample };

    PlaneReader(const BitReader& data, const DifferenceCode<IndexBits>& code, uint16_t initialValue,
                uint16_t largestSample)
        : m_data(data),
          m_code(code),
          m_above{{initialValue, initialValue}, {initialValue, initialValue}},
          m_largestSample(largestSample) {}

    // Decodes the next row and answers how many samples it got. When they are fewer than `columns`, the plane is over
    // and WhyStopped tells why. Kept out of its callers, as the loop wants all registers.
    [[gnu::noinline]] int ReadRow(uint16_t* samples, int columns) {
        BitReader data = m_data;  // a copy stays in registers
        uint16_t* above = m_above[m_oddRow];
        uint16_t left2 = above[0];  // calcPixValueFromDc, in registers
        uint16_t left = above[1];
        int x = 0;
        for (; x < columns; ++x) {
            if (data.BitsLeft() <= 0) {
                m_stop = Stop::DataEnded;
                break;
            }
            int difference;
            if (!m_code.Next(data, difference)) {
                m_stop = Stop::NoCategory;
                break;
            }
            const uint16_t sample = static_cast<uint16_t>(left2 + difference);
            if (sample > m_largestSample) {
                m_stop = Stop::InvalidSample;
                break;
            }
            samples[x] = sample;
            left2 = left;
            left = sample;
        }
        std::copy_n(samples, std::min(x, 2), above);
        m_oddRow = !m_oddRow;
        m_data = data;
        return x;
    }

    // The same from differences that were read ahead. False, and nothing has happened, when some are missing or a
    // sample is invalid.
    bool ReadRow(const ReadAhead<IndexBits>& ahead, uint16_t* samples, int columns) {
        uint16_t* above = m_above[m_oddRow];
        uint32_t left = above[1] << 16 | above[0];
        int64_t place = -m_data.BitsLeft();
        for (int x = 0; x < columns;) {
            const std::span<const uint16_t> differences = ahead.Take(place, columns - x);
            if (differences.empty() || !AddUp(differences, left, samples + x)) return false;
            x += static_cast<int>(differences.size());
        }
        std::copy_n(samples, std::min(columns, 2), above);
        m_oddRow = !m_oddRow;
        m_data.Seek(-place);
        return true;
    }

    int64_t BitsLeft() const { return m_data.BitsLeft(); }
    Stop WhyStopped() const { return m_stop; }

private:
    // Makes samples of differences. `left`: the two samples before them, the last one in the upper half.
    bool AddUp(std::span<const uint16_t> differences, uint32_t& left, uint16_t* samples) const {
        const size_t count = differences.size();
        __m128i before = _mm_set1_epi32(static_cast<int>(left)), all = _mm_setzero_si128();
        size_t i = 0;
        for (; i + 8 <= count; i += 8) {
            __m128i sum = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&differences[i]));
            sum = _mm_add_epi16(sum, _mm_slli_si128(sum, 4));
            sum = _mm_add_epi16(sum, _mm_slli_si128(sum, 8));
            sum = _mm_add_epi16(sum, before);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(samples + i), sum);
            before = _mm_shuffle_epi32(sum, 0xFF);
            all = _mm_or_si128(all, sum);
        }
        left = static_cast<uint32_t>(_mm_cvtsi128_si32(before));
        bool good = _mm_testz_si128(all, _mm_set1_epi16(static_cast<int16_t>(~m_largestSample)));
        for (; i < count; ++i) {
            samples[i] = static_cast<uint16_t>(left + differences[i]);
            left = uint32_t{samples[i]} << 16 | left >> 16;
            good &= samples[i] <= m_largestSample;
        }
        return good;
    }

    BitReader m_data;
    const DifferenceCode<IndexBits>& m_code;
    uint16_t m_above[2][2];    // the first two samples of the last even and odd row
    uint16_t m_largestSample;  // a power of 2, less 1
    bool m_oddRow = false;
    Stop m_stop = Stop::None;
};
