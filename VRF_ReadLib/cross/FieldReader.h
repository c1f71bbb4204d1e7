#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>

// Takes numbers off the front of a block, one after the other, in the block's byte order. Past the end they read as 0.
class FieldReader {
public:
    FieldReader(std::span<const uint8_t> bytes, bool bigEndian) : m_bytes(bytes), m_bigEndian(bigEndian) {}

    template <std::unsigned_integral Number>
    Number Next() {
        Number value = 0;
        if (m_bytes.size() < sizeof value) {
            m_bytes = {};
            return 0;
        }
        for (size_t i = 0; i < sizeof value; ++i) {
            const size_t place = m_bigEndian ? sizeof value - 1 - i : i;
            value |= static_cast<Number>(Number{m_bytes[i]} << 8 * place);
        }
        m_bytes = m_bytes.subspan(sizeof value);
        return value;
    }
    template <std::unsigned_integral Number, size_t count>
    std::array<Number, count> Next() {
        std::array<Number, count> values;
        for (Number& value : values) value = Next<Number>();
        return values;
    }
    std::span<const uint8_t> Rest() const { return m_bytes; }

private:
    std::span<const uint8_t> m_bytes;
    bool m_bigEndian;
};
