#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

// What the search for fine line patterns does along one line of samples. Masks and flags are 1 or 0; the masks that are
// written are cleared before and as long as the line.

// A run of samples, `last` included.
struct Segment {
    int first, last;
};

// Appends the longest runs of values above the threshold.
template <class T>
void GetConsecutiveSegments(std::span<const T> values, T threshold, std::vector<Segment>& segments) {
    auto isAbove = [threshold](T value) { return value > threshold; };
    auto at = values.begin();
    while ((at = std::find_if(at, values.end(), isAbove)) != values.end()) {
        auto end = std::find_if_not(at, values.end(), isAbove);
        segments.push_back({static_cast<int>(at - values.begin()), static_cast<int>(end - values.begin()) - 1});
        at = end;
    }
}

// Marks where a line has structure of its own: at least two places of high contrast, which may lie 100 samples apart,
// and all between them. How high depends on the level. Lowers the contrast by that.
void DetectSmallScaleContrast1D(std::span<uint8_t> mask, std::span<float> contrast, std::span<const float> level);

// Both mark the runs of flagged samples that belong to a pattern, except those in the midst of structure. Runs are at
// least 5 samples long, or 2 unless `longRuns`; those from 21 on are marked whole. Of a shorter one count
// the samples clear of structure that have three flags among the two samples on either side,
void RefineBPattern(std::span<uint8_t> mask, std::span<const uint8_t> flags, std::span<const uint8_t> structure,
                    bool longRuns);
// or those that are clear of structure or flagged in all four neighbouring lines. `lines` has two on either side.
void RefineBPatternMulti(std::span<uint8_t> mask, const std::span<const uint8_t> (&lines)[5],
                         std::span<const uint8_t> structure, bool longRuns);
