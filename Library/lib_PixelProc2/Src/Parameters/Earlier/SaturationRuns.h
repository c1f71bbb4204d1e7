#pragma once

#include <cstdint>
#include <span>

// Saturated pixels, as older files list them, set in maps of flags. No stage needs them. Maps have three flags a pixel,
// or one in ConvertSatMap's. What lies outside the map is passed over.

// Runs are pairs: how many pixels to pass over, how many to set. A last number without its pair counts for nothing.
void RLE2Map(std::span<bool> map, std::span<const uint32_t> runs, uint32_t channel);
void ConvertSatMap(std::span<bool> map, std::span<const uint32_t> runs, uint32_t offset);
// All channels of the pixels before the last of `count`.
void RLE2MapZt7(std::span<bool> map, uint32_t count);
// A bit for each pixel, the highest of a word first. The last word is not part of the map.
void Full2Map(std::span<bool> map, std::span<const uint32_t> words, uint32_t channel);
