#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <span>

#include "huffcodec/DifferenceCode.h"

// Reads the differences of a plane from somewhere in the middle of its data, before anybody has come there from the
// left. Where a code begins is a guess, but a wrong one rights itself: a reader of prefix codes falls into step after a
// few of them. Whoever comes then gets what was read from where they stand on, if a code was seen to begin there.
//
// Only a code tells where the next one begins, so that one reader mostly waits. Four read side by side.
//
// Places are bits, seen from the end of the data.
template <int IndexBits>
class ReadAhead {
public:
    // Has memory to read so many bits at a time.
    ReadAhead(const DifferenceCode<IndexBits>& code, int64_t bits)
        : m_code(code), m_most((bits / Readers + Overlap) / Step * Step + Step) {
        for (Reader& reader : m_readers) {
            reader.differences = std::make_unique_for_overwrite<uint16_t[]>(m_most + Step);
            reader.starts = std::make_unique_for_overwrite<int64_t[]>(m_most / Step + 1);
        }
    }

    // Forgets what it had.
    void Read(const uint8_t* end, int64_t from, int64_t to) {
        m_end = end;
        for (int i = 0; i < Readers; ++i) {
            Reader& reader = m_readers[i];
            reader.count = 0;
            reader.first = reader.starts[0] = from + (to - from) * i / Readers;
            reader.last = std::min(from + (to - from) * (i + 1) / Readers + Overlap, LastStep);
        }
        bool more = from < LastStep;
        while (more) {
            ReadStep();
            more = false;
            for (Reader& reader : m_readers) {
                int64_t* start = &reader.starts[reader.count / Step];
                if (*start >= reader.last || reader.count + Step > m_most) continue;  // it is done
                more = true;
                if (reader.good) {
                    reader.count += Step;
                    start[1] = reader.next;
                } else if (reader.next < reader.first + Overlap) {  // it was out of step
                    reader.count = 0;
                    reader.starts[0] = reader.next + 1;
                } else {  // the data is damaged
                    reader.last = *start;
                }
            }
        }
    }

    // The differences from a place on, `most` at the most, and moves the place behind them. None when no code was seen
    // to begin there.
    std::span<const uint16_t> Take(int64_t& place, int most) const {
        for (const Reader& reader : m_readers) {
            const int64_t *first = reader.starts.get(), *end = first + reader.count / Step;
            const int64_t* start = std::upper_bound(first, end, place);
            if (start == first || place >= *end) continue;
            int64_t index = (--start - first) * Step, at = *start;
            for (; at < place; ++index) at += BitsAt(at);
            if (at > place) continue;
            const int64_t count = std::min<int64_t>(most, reader.count - index);
            place = first[(index + count) / Step];
            for (int64_t i = (index + count) % Step; i > 0; --i) place += BitsAt(place);
            return {&reader.differences[index], static_cast<size_t>(count)};
        }
        return {};
    }

private:
    static constexpr int Readers = 4;
    static constexpr int64_t Overlap = 2048;  // bits in which a reader falls into step
    static constexpr int64_t Step = 32;       // differences; only where the first one's code begins is noted
    static constexpr int64_t LastStep = -(27 * Step + 64);  // a step from here on ends before the data, and its windows

    struct Reader {
        std::unique_ptr<uint16_t[]> differences;
        std::unique_ptr<int64_t[]> starts;  // of each step, and where the last one ends
        int64_t count;                      // of differences
        int64_t first, last;                // places to read from and to
        int64_t next;                       // place behind the step that was just read
        bool good;                          // it has only codes
    };

    uint64_t Window(int64_t place) const {
        uint64_t window;
        PackBitStream(m_end + (place >> 3), static_cast<int>(place & 7), window);
        return window;
    }
    int BitsAt(int64_t place) const {
        uint64_t window = Window(place);
        uint16_t difference;
        return m_code.Take(window, difference);
    }

    // The next step of every reader; one that is done reads anything. Their places lie apart, as the compiler would
    // make a slow vector of an array. Where there is no code nobody gets on, so that the end of a step tells.
    void ReadStep() {
        uint16_t* differences[Readers];
        int64_t place[Readers];
        bool good[Readers];
#pragma GCC unroll 4
        for (int k = 0; k < Readers; ++k) {
            const Reader& reader = m_readers[k];
            differences[k] = &reader.differences[reader.count];
            place[k] = std::min(reader.starts[reader.count / Step], LastStep);
        }
        for (int i = 0; i < Step; i += 2) {
#pragma GCC unroll 4
            for (int k = 0; k < Readers; ++k) {
                uint64_t window = Window(place[k]);
                place[k] += m_code.Take(window, differences[k][i]);
                const int bits = m_code.Take(window, differences[k][i + 1]);
                place[k] += bits;
                good[k] = bits > 0;
            }
        }
#pragma GCC unroll 4
        for (int k = 0; k < Readers; ++k) {
            m_readers[k].next = place[k];
            m_readers[k].good = good[k];
        }
    }

    const DifferenceCode<IndexBits>& m_code;
    const uint8_t* m_end = nullptr;
    const int64_t m_most;  // differences of a reader
    std::array<Reader, Readers> m_readers;
};
