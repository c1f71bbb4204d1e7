/*
 * Tests the decoders that turn run lengths or packed bits into one flag per sample, and that they
 * stop at the end of the map.
 */
#include "Library/lib_PixelProc2/Src/Parameters/Earlier/SaturationRuns.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

// The flags of a map of 12 after `set` worked on it.
template <class Set>
std::string Flags(Set set) {
    bool map[12] = {};
    set(std::span<bool>(map));
    std::string flags;
    for (bool flag : map) flags += flag ? '1' : '0';
    return flags;
}

TEST(SaturationRuns, BecomeFlags) {
    // Runs alternate between clear and set, beginning with clear. ConvertSatMap starts at 3: one
    // clear, one set, one clear, then 900 cut to the 6 that remain. RLE2Map and Full2Map fill
    // every third place: the bits 1011 from place 1 on set 1, 7 and 10.
    const uint32_t runs[] = {1, 1, 1, 900, 5}, words[] = {0xB0000000, ~0u};
    EXPECT_EQ(Flags([&](auto map) { RLE2Map(map, runs, 2); }), "000001000001");
    EXPECT_EQ(Flags([&](auto map) { ConvertSatMap(map, runs, 3); }), "000010111111");
    EXPECT_EQ(Flags([&](auto map) { Full2Map(map, words, 1); }), "010000010010");
    EXPECT_EQ(Flags([&](auto map) { RLE2MapZt7(map, 3); }), "111111000000");
    EXPECT_EQ(Flags([&](auto map) { RLE2MapZt7(map, 900); }), "111111111111");
    EXPECT_EQ(Flags([&](auto map) {
                  RLE2Map(map, {}, 0), ConvertSatMap(map, {runs, 1}, 0), Full2Map(map, {}, 0), RLE2MapZt7(map, 0);
              }),
              "000000000000");
}

}  // namespace
