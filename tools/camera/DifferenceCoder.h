#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The entropy coding of the synthetic camera: 4 bits say how many bits the difference from the prediction has, then
// come those bits. Each stream ends with four zero bytes, as decoders may look that far ahead.

// What the code tables in a file say: category i has the 4-bit code i.
constexpr uint16_t CodeTableEntry(int category) { return static_cast<uint16_t>(category << 12 | 4); }

// Samples of up to 14 bits, row by row. They are predicted from the sample two columns to the left; in the first two
// columns from the one two rows above, and in their first two rows from `initial`.
std::vector<uint8_t> CodePlane(std::span<const uint16_t> samples, int columns, uint16_t initial);

// Each byte is predicted from the one before, the first from 0.
std::vector<uint8_t> CodeBytes(std::span<const uint8_t> bytes);
