#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace FPixelProc2 {

// A table of 32768 entries that takes a highlight pixel's value, with the black level still in it, to that of an
// ordinary pixel. `curve` is the camera's for the sensor's lowest gain; `gain` is that of the capture.
std::vector<uint16_t> makeLUT(std::span<const uint16_t> curve, unsigned int offset, unsigned int gain);

// Takes the values through the table, cut off towards 0 and kept inside it.
void applyLUT(std::span<float> values, std::span<const uint16_t> table);

}  // namespace FPixelProc2
