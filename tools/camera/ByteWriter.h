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
        // The type of the argument decides the width: 0u takes four bytes, a uint16_t two. Callers
        // therefore cast to the field size they need.
        Store(Grow(sizeof value), value);
        return *this;
    }
    template <class T>
    requires std::is_arithmetic_v<T> ByteWriter& Set(size_t offset, T value) {  // over bytes that are there
        // Nothing grows here, so offset + sizeof value must not exceed Size().
        Store(&m_aBytes[offset], value);
        return *this;
    }
    ByteWriter& Bytes(std::span<const uint8_t> bytes) {
        std::copy(bytes.begin(), bytes.end(), Grow(bytes.size()));
        return *this;
    }
    ByteWriter& Text(std::string_view text) {  // without a terminator
        std::copy(text.begin(), text.end(), Grow(text.size()));
        return *this;
    }
    ByteWriter& Zeros(size_t count) {
        Grow(count);
        return *this;
    }
    // The outer remainder leaves an aligned size alone: for a multiple of 16, size 18 gives 14
    // zeros and size 32 gives (16 - 0) % 16 = 0.
    ByteWriter& Align(size_t multiple) { return Zeros((multiple - Size() % multiple) % multiple); }

    size_t Size() const { return m_aBytes.size(); }
    std::endian Order() const { return m_eOrder; }
    const std::vector<uint8_t>& Get() const { return m_aBytes; }
    // Moves the buffer out, so this is the last call on a writer.
    std::vector<uint8_t> Take() { return std::move(m_aBytes); }

private:
    // The pointer holds until the next growth, which may move the buffer.
    uint8_t* Grow(size_t count);  // answers the new bytes, which are 0
    template <class T>
    void Store(uint8_t* bytes, T value) const {
        std::copy_n(reinterpret_cast<const uint8_t*>(&value), sizeof value, bytes);
        if (m_eOrder != std::endian::native) std::reverse(bytes, bytes + sizeof value);
    }

    std::endian m_eOrder;
    std::vector<uint8_t> m_aBytes;
};
