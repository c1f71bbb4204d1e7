#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "VRF_ReadLib/cross/FileIORead.h"
#include "VRF_ReadLib/cross/IfdEntry.h"

// Everything that was read from a file, by tag id: a tag's number in its source plus the base of that source.
namespace EmTagID {
inline constexpr uint32_t Ifd0 = 0;                // main directory of the EXIF block
inline constexpr uint32_t Ifd1 = 0x10000;          // its thumbnail directory
inline constexpr uint32_t Exif = 0x20000;          // its EXIF directory
inline constexpr uint32_t SubIfd = 0x30000;        // the raw picture of a DNG file
inline constexpr uint32_t Interop = 0x40000;       // interoperability directory
inline constexpr uint32_t MakerNote = 0x80000;     // what the camera adds to it
inline constexpr uint32_t Property = 0x100000;     // named properties, containers before 4.0
inline constexpr uint32_t Saved1 = 0x210000;       // saved adjustments, first directory
inline constexpr uint32_t Saved2 = 0x220000;       // second
inline constexpr uint32_t Saved3 = 0x230000;       // third
inline constexpr uint32_t Header = 0x1000000;      // container header
inline constexpr uint32_t OldSetting = 0x2000000;  // capture settings, containers before 4.0
inline constexpr uint32_t Setting = 0x8000000;     // capture settings since 4.0

inline constexpr uint32_t MarkBits = Header + 1;
inline constexpr uint32_t Rotation = Header + 2;
inline constexpr uint32_t WhiteBalanceLabel = Header + 3;
inline constexpr uint32_t ColorModeLabel = Header + 4;
inline constexpr uint32_t UniqueIdentifier = Header + 5;
inline constexpr uint32_t SortData = Header + 6;
}  // namespace EmTagID

// What a tag holds that goes into a `Value`.
template <class Value>
constexpr FieldType FieldTypeOf() {
    if constexpr (std::is_same_v<Value, uint8_t>) return FieldType::Byte;
    if constexpr (std::is_same_v<Value, int8_t>) return FieldType::SByte;
    if constexpr (std::is_same_v<Value, uint16_t>) return FieldType::Short;
    if constexpr (std::is_same_v<Value, int16_t>) return FieldType::SShort;
    if constexpr (std::is_same_v<Value, uint32_t>) return FieldType::Long;
    if constexpr (std::is_same_v<Value, int32_t>) return FieldType::SLong;
    if constexpr (std::is_same_v<Value, float>) return FieldType::Float;
    if constexpr (std::is_same_v<Value, double>) return FieldType::Double;
    if constexpr (std::is_same_v<Value, std::string>) return FieldType::Ascii;
    if constexpr (std::is_same_v<Value, std::vector<uint8_t>>) return FieldType::Undefined;
    if constexpr (std::is_same_v<Value, std::vector<uint16_t>>) return FieldType::Short;
    if constexpr (std::is_same_v<Value, std::vector<int16_t>>) return FieldType::SShort;
    if constexpr (std::is_same_v<Value, std::vector<uint32_t>>) return FieldType::Rational;
    if constexpr (std::is_same_v<Value, std::vector<int32_t>>) return FieldType::SRational;
}

// The values of one file by tag id.
class Ifd {
public:
    // Each takes the place of what had the same tag id.
    void addEntry(uint32_t tagId, IfdEntry entry) { m_entries.insert_or_assign(tagId, std::move(entry)); }
    template <class Value>
    void setTagValue(uint32_t tagId, const Value& value) {
        if constexpr (std::is_arithmetic_v<Value>) {
            addEntry(tagId, {FieldTypeOf<Value>(), {reinterpret_cast<const char*>(&value), sizeof value}});
        } else {
            const size_t bytes = value.size() * sizeof value[0];
            addEntry(tagId, {FieldTypeOf<Value>(), {reinterpret_cast<const char*>(value.data()), bytes}});
        }
    }

    const IfdEntry* findIfdEntry(uint32_t tagId) const;  // null when there is none

    // The first number, or all of them; rationals as numerator, denominator, numerator, ... An unsigned 16-bit `value`
    // takes a Long too, cut to its size; a text takes everything. Only success changes `value`.
    // EmNotFound: no such tag. EmWrongType: it holds something else, or nothing.
    template <class Value>
    EmReturn getTagValue(uint32_t tagId, Value& value) const {
        const IfdEntry* entry = findIfdEntry(tagId);
        if (!entry) return EmNotFound;
        const bool fits =
            entry->type == FieldTypeOf<Value>() || (std::is_same_v<Value, uint16_t> && entry->type == FieldType::Long);
        if (!fits || entry->size() == 0) return EmWrongType;
        if constexpr (std::is_floating_point_v<Value>) {
            value = static_cast<Value>(entry->num(0));
        } else if constexpr (std::is_integral_v<Value>) {
            value = static_cast<Value>(static_cast<int64_t>(entry->num(0)));
        } else {
            value.resize(entry->size());
            for (size_t i = 0; i < value.size(); ++i) value[i] = static_cast<typename Value::value_type>(entry->num(i));
        }
        return EmOk;
    }
    EmReturn getTagValue(uint32_t tagId, std::string& text) const;

private:
    std::map<uint32_t, IfdEntry> m_entries;
};
