#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

// Grows a file in memory; numbers are written in the byte order chosen at the start.
class ByteWriter {
public:
    explicit ByteWriter(std::endian order = std::endian::little) : m_eOrder(order) {}

    template <class T>
    requires std::is_arithmetic_v<T> ByteWriter& Put(T value) {
        m_aBytes.resize(m_aBytes.size() + sizeof value);
        return Set(m_aBytes.size() - sizeof value, value);
    }
    template <class T>
    requires std::is_arithmetic_v<T> ByteWriter& Set(size_t offset, T value) {  // over bytes that are there
        uint8_t* bytes = m_aBytes.data() + offset;
        std::copy_n(reinterpret_cast<const uint8_t*>(&value), sizeof value, bytes);
        if (m_eOrder != std::endian::native) std::reverse(bytes, bytes + sizeof value);
        return *this;
    }
    ByteWriter& Bytes(std::span<const uint8_t> bytes) {
        m_aBytes.insert(m_aBytes.end(), bytes.begin(), bytes.end());
        return *this;
    }
    ByteWriter& Text(std::string_view text) {  // without a terminator
        m_aBytes.insert(m_aBytes.end(), text.begin(), text.end());
        return *this;
    }
    ByteWriter& Zeros(size_t count) {
        m_aBytes.resize(m_aBytes.size() + count);
        return *this;
    }
    ByteWriter& Align(size_t multiple) { return Zeros((multiple - Size() % multiple) % multiple); }

    size_t Size() const { return m_aBytes.size(); }
    std::endian Order() const { return m_eOrder; }
    const std::vector<uint8_t>& Get() const { return m_aBytes; }
    std::vector<uint8_t> Take() { return std::move(m_aBytes); }

private:
    std::endian m_eOrder;
    std::vector<uint8_t> m_aBytes;
};
