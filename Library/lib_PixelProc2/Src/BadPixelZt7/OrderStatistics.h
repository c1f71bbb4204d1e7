#pragma once

#include <algorithm>
#include <span>

// Picks a value of a short list by its rank. Equal values count one by one.

// The first value when there are fewer than two, or than four.
float FindSecondMin(const float* list, short n);
float FindSecondMax(const float* list, short n);
float FindThirdMax(const float* list, short n);

// The value that `before` puts last among the first ones, for which `ranked` has room. `none` stands for missing ones.
template <class Before>
float Rank(std::span<const float> list, std::span<float> ranked, float none, const Before& before) {
    std::ranges::fill(ranked, none);
    for (float value : list) {
        if (!before(value, ranked.back())) continue;
        size_t at = ranked.size() - 1;
        for (; at > 0 && before(value, ranked[at - 1]); --at) ranked[at] = ranked[at - 1];
        ranked[at] = value;
    }
    return ranked.back();
}
