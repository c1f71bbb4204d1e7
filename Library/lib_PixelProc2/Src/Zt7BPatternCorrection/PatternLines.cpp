/*
 * Turns one line of samples into marks in a mask. DetectSmallScaleContrast1D marks stretches with
 * detail. The other two functions share Refine, which picks runs of flags by length and
 * surroundings, and they differ only in which samples of a short run they accept.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternLines.h"

void DetectSmallScaleContrast1D(std::span<uint8_t> mask, std::span<float> contrast, std::span<const float> level) {
    for (size_t i = 0; i < contrast.size(); ++i) contrast[i] += level[i] > 350 ? -0.08f : -0.15f;
    std::vector<Segment> places;
    GetConsecutiveSegments(std::span<const float>(contrast), 0.0f, places);
    // A lone run marks nothing, however long it is.
    if (places.size() < 2) return;

    constexpr int kFarthest = 100, kShortest = 4;
    for (size_t i = 0; i < places.size();) {
        // Runs 10 to 12 and 110 to 111 become one stretch, 10 to 111, since 110 - 12 = 98 is near
        // enough. A run without such a partner stays a stretch of its own.
        Segment all = places[i++];
        while (i < places.size() && places[i].first - all.last <= kFarthest) all.last = places[i++].last;
        const int length = all.last - all.first + 1;
        if (length >= kShortest) std::fill_n(mask.begin() + all.first, length, uint8_t{1});
    }
}

// `isPart(i)` tells which samples of a short run count.
template <class IsPart>
static void Refine(std::span<uint8_t> mask, std::span<const uint8_t> flags, std::span<const uint8_t> structure,
                   bool longRuns, const IsPart& isPart) {
    constexpr int kAround = 20, kMuch = 30, kLong = 21;
    std::vector<Segment> runs;
    GetConsecutiveSegments(flags, uint8_t{0}, runs);
    for (auto [first, last] : runs) {
        const int length = last - first + 1;
        if (length < (longRuns ? 5 : 2)) continue;
        const int from = std::max(first - kAround, 0),
                  to = std::min(last + kAround + 1, static_cast<int>(flags.size()));
        const auto marked =
            std::count_if(structure.begin() + from, structure.begin() + to, [](uint8_t v) { return v > 0; });
        // A run of 5 has a window of 45 samples and is dropped once 34 of them are marked. A run
        // at 0 to 4 has only 25, can't reach 30 and stays.
        if (marked >= kMuch && 4 * marked >= 3 * (to - from)) continue;
        for (int i = first; i <= last; ++i)
            if (length >= kLong || isPart(i)) mask[static_cast<size_t>(i)] = 1;
    }
}

void RefineBPattern(std::span<uint8_t> mask, std::span<const uint8_t> flags, std::span<const uint8_t> structure,
                    bool longRuns) {
    // Places beyond the ends count as unflagged. Of five flags standing alone the first and last
    // have just two flagged neighbours, so only the middle three can be marked.
    auto flag = [&](int i) {
        return i >= 0 && i < static_cast<int>(flags.size()) && flags[static_cast<size_t>(i)] > 0;
    };
    Refine(mask, flags, structure, longRuns, [&](int i) {
        return structure[static_cast<size_t>(i)] == 0 && flag(i - 2) + flag(i - 1) + flag(i + 1) + flag(i + 2) >= 3;
    });
}

void RefineBPatternMulti(std::span<uint8_t> mask, const std::span<const uint8_t> (&lines)[5],
                         std::span<const uint8_t> structure, bool longRuns) {
    Refine(mask, lines[2], structure, longRuns, [&](int at) {
        const auto i = static_cast<size_t>(at);
        return structure[i] == 0 || (lines[0][i] && lines[1][i] && lines[3][i] && lines[4][i]);
    });
}
