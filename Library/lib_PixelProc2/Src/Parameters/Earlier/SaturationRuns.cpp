/*
 * Turns run lists and packed bits into saturation flags. Runs raise flags but clear none, while
 * Full2Map writes both values.
 */
#include "Library/lib_PixelProc2/Src/Parameters/Earlier/SaturationRuns.h"

#include <algorithm>

// Flag `first` + `step` * position belongs to a pixel.
static void SetRuns(std::span<bool> map, std::span<const uint32_t> runs, uint64_t first, uint64_t step) {
    uint64_t flag = first;
    for (size_t i = 0; i + 1 < runs.size(); i += 2) {
        // With `first` 1, `step` 3 and runs {2, 3}, this starts at 1 + 2 * 3 = 7 and sets flags 7,
        // 10 and 13.
        flag += runs[i] * step;
        const uint64_t end = flag + runs[i + 1] * step;
        for (uint64_t f = flag; f < std::min<uint64_t>(end, map.size()); f += step) map[f] = true;
        flag = end;
    }
}

void RLE2Map(std::span<bool> map, std::span<const uint32_t> runs, uint32_t channel) { SetRuns(map, runs, channel, 3); }
void ConvertSatMap(std::span<bool> map, std::span<const uint32_t> runs, uint32_t offset) {
    SetRuns(map, runs, offset, 1);
}

void RLE2MapZt7(std::span<bool> map, uint32_t count) {
    // Without the test a count of 0 would wrap and fill the map.
    std::fill_n(map.begin(), std::min<uint64_t>(map.size(), count > 0 ? 3ull * (count - 1) : 0), true);
}

void Full2Map(std::span<bool> map, std::span<const uint32_t> words, uint32_t channel) {
    const uint64_t pixels = words.empty() ? 0 : 32 * (words.size() - 1);
    for (uint64_t i = 0; i < pixels && 3 * i + channel < map.size(); ++i) {
        // Pixel 33 is bit 30 of word 1.
        map[3 * i + channel] = words[i / 32] >> (31 - i % 32) & 1;
    }
}
