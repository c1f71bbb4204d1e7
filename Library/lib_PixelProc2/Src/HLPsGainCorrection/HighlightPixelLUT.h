#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace FPixelProc2 {

// A table of 32768 entries that takes a highlight pixel's value to its corrected one: back through the curve of the
// capture and forward through the camera's. The capture's is the camera's at this gain and above this black level.
std::vector<uint16_t> makeLUT(std::span<const uint16_t> curve, unsigned int offset, unsigned int gain);

// Takes the values through the table, cut off towards 0 and kept inside it.
void applyLUT(std::span<float> values, std::span<const uint16_t> table);

}  // namespace FPixelProc2
