#pragma once

#include <algorithm>
#include <cstdint>

#include "huffcodec/DifferenceCode.h"

// Decodes one sensor plane row by row. A sample is coded as the difference to the one two columns to the left; in the
// first two columns, to the one two rows above; and in their first two rows, to the initial value.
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
        uint16_t left2 = above[0];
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

    Stop WhyStopped() const { return m_stop; }

private:
    BitReader m_data;
    const DifferenceCode<IndexBits>& m_code;
    uint16_t m_above[2][2];  // the first two samples of the last even and odd row
    uint16_t m_largestSample;
    bool m_oddRow = false;
    Stop m_stop = Stop::None;
};
