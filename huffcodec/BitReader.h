#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

// Reads borrowed bytes bit by bit, the most significant bit first. Behind the last byte stand zeros.
class BitReader {
public:
    // `count` bits of `before`, left-aligned and followed by zeros, come first.
    BitReader(const uint8_t* data, size_t bytes, uint64_t before = 0, int64_t count = 0)
        : m_end(data + bytes), m_next(-static_cast<int64_t>(bytes)), m_window(before), m_count(count) {
        Refill();
    }

    // The next bits, left-aligned; at least 56 without those of the last skip.
    uint64_t Window() const { return m_window; }
    void Skip(unsigned bits) {  // up to 27
        Refill();               // before the shift: the shifted window is what the next step waits for
        m_window <<= bits;
        m_count -= bits;
    }
    int64_t BitsLeft() const { return m_count - 8 * m_next; }  // negative behind the end

private:
    void Refill() {
        m_window |= (m_next <= -8 ? Load(8) : m_next < 0 ? Load(-m_next) : 0) >> m_count;
        m_next += (63 - m_count) >> 3;
        m_count |= 56;
    }
    uint64_t Load(size_t bytes) const {
        uint64_t loaded = 0;
        std::memcpy(&loaded, m_end + m_next, bytes);
        return __builtin_bswap64(loaded);
    }

    const uint8_t* m_end;
    int64_t m_next;     // the byte behind the counted bits, seen from the end
    uint64_t m_window;  // may hold some bits more than are counted
    int64_t m_count;
};
