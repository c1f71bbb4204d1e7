#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "VRF_ReadLib/cross/EmTagID.h"
#include "VRF_ReadLib/cross/FileIORead.h"
#include "VRF_ReadLib/cross/IfdEntry.h"
#include "interface/EngineInterface.h"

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
    if constexpr (std::is_same_v<Value, std::vector<int64_t>>) return FieldType::Long;
    if constexpr (std::is_same_v<Value, tagRATIONAL>) return FieldType::Rational;
    if constexpr (std::is_same_v<Value, tagSRATIONAL>) return FieldType::SRational;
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
            static_assert(!std::is_same_v<Value, std::vector<int64_t>>, "a tag has no numbers of 64 bits");
            const size_t bytes = value.size() * sizeof value[0];
            addEntry(tagId, {FieldTypeOf<Value>(), {reinterpret_cast<const char*>(value.data()), bytes}});
        }
    }

    void Remove(uint32_t tagId) { m_entries.erase(tagId); }

    const IfdEntry* findIfdEntry(uint32_t tagId) const;  // null when there is none

    // The first number or ratio, or all of them; ratios as numerator, denominator, numerator, ... An unsigned 16-bit
    // `value` takes a Long too, cut to its size; all of them go into 64-bit numbers; a text takes everything. Only
    // success changes `value`. EmNotFound: no such tag. EmWrongType: it holds something else, or nothing.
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
        } else if constexpr (std::is_same_v<Value, tagRATIONAL>) {
            value = {static_cast<uint32_t>(entry->num(0)), static_cast<uint32_t>(entry->num(1))};
        } else if constexpr (std::is_same_v<Value, tagSRATIONAL>) {
            value = {static_cast<int32_t>(entry->num(0)), static_cast<int32_t>(entry->num(1))};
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
