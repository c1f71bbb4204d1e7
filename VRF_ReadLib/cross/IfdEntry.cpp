/*
 * Turns the raw bytes of a tag's value into numbers or text according to its field type; a ratio
 * counts as two numbers, and size bounds the indexes that num takes.
 */
#include "VRF_ReadLib/cross/IfdEntry.h"

#include <charconv>
#include <cstring>

size_t WidthOf(FieldType type) {
    // Indexed by the number of the FieldType, so both lists must keep the same order. A ratio has
    // 4, the width of one half: 24 bytes of Rational count as 6 numbers.
    static constexpr size_t widths[] = {0, 1, 1, 2, 4, 4, 1, 1, 2, 4, 4, 4, 8};
    return widths[static_cast<size_t>(type)];
}

size_t IfdEntry::size() const {
    // None has the width 0 and must leave before the division.
    if (type == FieldType::None) return 0;
    return type == FieldType::Ascii ? 1 : data.size() / WidthOf(type);
}

double IfdEntry::num(size_t index) const {
    auto read = [&](auto number) {
        std::memcpy(&number, data.data() + index * sizeof number, sizeof number);
        return number;
    };
    switch (type) {
        case FieldType::Byte:
        case FieldType::Undefined:
            return read(uint8_t{});
        case FieldType::Short:
            return read(uint16_t{});
        case FieldType::Long:
        case FieldType::Rational:
            return read(uint32_t{});
        case FieldType::SByte:
            return read(int8_t{});
        case FieldType::SShort:
            return read(int16_t{});
        case FieldType::SLong:
        case FieldType::SRational:
            return read(int32_t{});
        case FieldType::Float:
            return read(float{});
        case FieldType::Double:
            // Going through float drops the digits beyond its precision: 0.1 comes back as about
            // 0.1000000015.
            return static_cast<float>(read(double{}));
        default:
            return 0;
    }
}

std::string IfdEntry::str() const {
    switch (type) {
        case FieldType::Ascii:
            return data;
        case FieldType::Byte:
        case FieldType::SByte:
        case FieldType::Undefined:
            return data.substr(0, 1);
        case FieldType::Float:
        case FieldType::Double: {
            char text[32];
            return {text, std::to_chars(text, std::end(text), num(0), std::chars_format::general, 6).ptr};
        }
        default:
            return std::to_string(static_cast<int64_t>(num(0)));
    }
}
