#pragma once

#include <cstdint>

// From ISO 800 on, the finished picture of a newer camera has so many times fewer columns and rows than its crop.
// Else 1.
constexpr int ReductionAtISO(uint32_t cameraType, float iso) {
    const bool reduces = cameraType == 23 || cameraType == 24;
    return !reduces ? 1 : iso >= 6400 ? 4 : iso >= 1600 ? 3 : iso >= 800 ? 2 : 1;
}
