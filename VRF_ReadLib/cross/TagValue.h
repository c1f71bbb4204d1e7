#pragma once

#include <optional>
#include <string>

#include "Library/lib_Util/Src/Rationals.h"
#include "VRF_ReadLib/cross/ImageFileInfo.h"

// The value of a tag; nothing when the file lacks it or holds another type.
template <class Value>
std::optional<Value> TagValue(const ImageFileInfo& file, uint32_t tag) {
    Value value{};
    if (file.tags.getTagValue(tag, value) != 0) return {};
    return value;
}

// The first ratio of a tag; nothing when that has no value either, as its denominator is 0.
template <class Rational>
std::optional<Rational> TagRatio(const ImageFileInfo& file, uint32_t tag) {
    const std::optional<Rational> ratio = TagValue<Rational>(file, tag);
    return ratio && HasValue(*ratio) ? ratio : std::nullopt;
}

inline std::string TagText(const ImageFileInfo& file, uint32_t tag) {
    return TagValue<std::string>(file, tag).value_or("");
}

// Since container version 4.0 settings are numbers under tags of their own; before, texts and floats.
inline bool IsNewer(const ImageFileInfo& file) {
    return file.header.version >= 0x40000 || file.header.fileType == EmFileType::VRI;
}
