#pragma once

#include <cstdint>
#include <string>

// What a field of a TIFF directory holds.
enum class FieldType : uint32_t {
    None,
    Byte,
    Ascii,
    Short,
    Long,
    Rational,  // numerator, denominator
    SByte,
    Undefined,  // bytes
    SShort,
    SLong,
    SRational,  // numerator, denominator
    Float,
    Double,  // kept, but read with the precision of a float
};

size_t WidthOf(FieldType type);  // bytes of one number

// One value that was read from a file, or several of one type.
struct IfdEntry {
    FieldType type = FieldType::None;  // None: there was more than we take
    std::string data;                  // the text, or the numbers one behind the other as memory has them
    uint64_t position = 0;             // of the value in the file

    size_t size() const;             // number of values; a rational has two
    double num(size_t index) const;  // 0 for a text
    std::string str() const;         // the text, or the first number; the character with that code for 8 bits
};
