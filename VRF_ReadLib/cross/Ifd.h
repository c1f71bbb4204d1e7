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

// What must be in a tag for it to go into a `Value`. An unsigned 16-bit number takes a Long too, cut to 16 bits.
template <class Value>
inline constexpr FieldType FieldTypeOf = FieldType::None;
template <>
inline constexpr FieldType FieldTypeOf<uint8_t> = FieldType::Byte;
template <>
inline constexpr FieldType FieldTypeOf<int8_t> = FieldType::SByte;
template <>
inline constexpr FieldType FieldTypeOf<uint16_t> = FieldType::Short;
template <>
inline constexpr FieldType FieldTypeOf<int16_t> = FieldType::SShort;
template <>
inline constexpr FieldType FieldTypeOf<uint32_t> = FieldType::Long;
template <>
inline constexpr FieldType FieldTypeOf<int32_t> = FieldType::SLong;
template <>
inline constexpr FieldType FieldTypeOf<float> = FieldType::Float;
template <>
inline constexpr FieldType FieldTypeOf<double> = FieldType::Double;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<uint8_t>> = FieldType::Undefined;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<uint16_t>> = FieldType::Short;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<int16_t>> = FieldType::SShort;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<uint32_t>> = FieldType::Rational;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<int32_t>> = FieldType::SRational;
template <>
inline constexpr FieldType FieldTypeOf<std::vector<int64_t>> = FieldType::Long;

// The values of one file by tag id.
class Ifd {
public:
    void addEntry(IfdEntry entry);                       // takes the place of one with the same tag id
    const IfdEntry* findIfdEntry(uint32_t tagId) const;  // null when there is none

    // The first number, or all of them; any kind of value as text. Only success changes `value`.
    // EmNotFound: no such tag. EmWrongType: it holds something else, or nothing.
    template <class Value>
    EmReturn getTagValue(uint32_t tagId, Value& value) const {
        const IfdEntry* entry = findIfdEntry(tagId);
        if (!entry) return EmNotFound;
        const bool fits =
            entry->type == FieldTypeOf<Value> || (std::is_same_v<Value, uint16_t> && entry->type == FieldType::Long);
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
