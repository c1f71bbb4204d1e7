#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

struct PixVector {
    float key;
    uint32_t payload;
};

// Sorts by falling keys; equal ones keep their order. No stage needs this.
inline void SpecialSort(std::span<PixVector> records) {
    std::stable_sort(records.begin(), records.end(),
                     [](const PixVector& a, const PixVector& b) { return a.key > b.key; });
}
