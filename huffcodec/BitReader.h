#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

// The bits of the next four or eight bytes from an offset of up to 7 on, left-aligned.
template <class Window>
void PackBitStream(const uint8_t* bytes, int bitOffset, Window& window) {
    std::memcpy(&window, bytes, sizeof window);
    if constexpr (sizeof window == 8) {
        window = __builtin_bswap64(window) << bitOffset;
    } else {
        window = __builtin_bswap32(window) << bitOffset;
    }
}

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
    const uint8_t* End() const { return m_end; }
    // Goes to where so many bits are left.
    void Seek(int64_t bitsLeft) {
        const int64_t bytes = (bitsLeft + 7) / 8;
        *this = BitReader(m_end - bytes, bytes);
        Skip(static_cast<unsigned>(8 * bytes - bitsLeft));
    }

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
