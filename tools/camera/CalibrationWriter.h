#pragma once

#include <initializer_list>
#include <string_view>
#include <utility>

#include "tools/camera/ByteWriter.h"

// Writes decoded calibration data, as FCamdata reads it:
//
//     std::vector<uint8_t> data = CalibrationWriter()
//                                     .Matrix<float>("CaptureISO", {1}, {100})
//                                     .List("WhiteBalanceGains", {{"Auto", "AutoWBGain"}})
//                                     .Blocks();
//
// Of two blocks with one name readers take the first, so write your own entries before general ones.
class CalibrationWriter {
public:
    explicit CalibrationWriter(std::endian order = std::endian::little) : m_aSections{ByteWriter(order)} {}

    // Elements of 8, 16, 32 or 64 bits, the last index varying fastest; throws when they do not fill the sizes.
    template <class T>
    CalibrationWriter& Matrix(std::string_view name, const std::vector<uint32_t>& sizes,
                              const std::vector<T>& elements) {
        ByteWriter data(Order());
        for (T element : elements) data.Put(element);
        return Matrix(name, ElementType<T>(), sizes, elements.size(), data.Get());
    }
    CalibrationWriter& List(std::string_view name,
                            std::initializer_list<std::pair<std::string_view, std::string_view>> pairs);
    CalibrationWriter& Text(std::string_view name, std::string_view text);
    CalibrationWriter& Binary(std::string_view name, std::span<const uint8_t> bytes);
    // Any block; `kind` is one of "CMbM", "CMbP", "CMbT", "CMbB" or unknown to readers, `major` its version.
    CalibrationWriter& Block(std::string_view kind, uint32_t major, std::string_view name,
                             std::span<const uint8_t> data);
    // Later blocks go into a section of their own. Only File() tells sections apart.
    CalibrationWriter& Section();

    std::vector<uint8_t> Blocks() const;  // the blocks alone; zeros may follow them
    std::vector<uint8_t> File() const;    // with file header and sections; nothing may follow

private:
    template <class T>
    static constexpr int32_t ElementType() {
        if constexpr (std::is_same_v<T, int16_t>) return 0;
        if constexpr (std::is_same_v<T, int32_t>) return 1;
        if constexpr (std::is_same_v<T, uint32_t>) return 2;
        if constexpr (std::is_same_v<T, float>) return 3;
        if constexpr (sizeof(T) == 8) return 4;
        if constexpr (std::is_same_v<T, uint8_t>) return 5;
        if constexpr (std::is_same_v<T, uint16_t>) return 6;
    }
    std::endian Order() const { return m_aSections[0].Order(); }
    CalibrationWriter& Matrix(std::string_view name, int32_t type, const std::vector<uint32_t>& sizes, size_t count,
                              std::span<const uint8_t> elements);

    std::vector<ByteWriter> m_aSections;
};
