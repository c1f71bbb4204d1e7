#pragma once

#include <algorithm>
#include <array>

#include "VRF_ReadLib/cross/FieldReader.h"
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"

// For the targets that take an image section and call its decoder. Callers make sure that a picture has columns and
// rows, and that all planes lie within the data.

inline bool ReadSectionHeader(FieldReader& head, ImageSectionHeader& section) {
    for (uint32_t* field : {&section.identifier, &section.word1, &section.word2, &section.dataFormat, &section.columns,
                            &section.rows, &section.dataSize})
        *field = head.Next<uint32_t>();
    constexpr uint32_t widest = 65535;
    return section.columns - 1 < widest && section.rows - 1 < widest;
}

template <size_t count>
void ReadCodeTable(FieldReader& head, uint16_t (&codes)[count], uint16_t (&lengths)[count]) {
    for (size_t i = 0; i < count; ++i) {
        const auto entry = head.Next<uint16_t>();
        codes[i] = entry >> 4;
        lengths[i] = entry & 15;
    }
}

inline std::array<int32_t, 3> ReadPlaneSizes(FieldReader& head) {
    const auto claimed = head.Next<uint32_t, 3>();
    std::array<int32_t, 3> sizes;
    size_t left = head.Rest().size();
    for (size_t i = 0; i < 3; ++i) {
        sizes[i] = static_cast<int32_t>(std::min<size_t>(claimed[i], left));
        left -= std::min<size_t>((sizes[i] + 15) / 16 * 16, left);
    }
    return sizes;
}
