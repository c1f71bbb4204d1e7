/*
 * Picks values by rank or sorts in place. The rank picks leave the list alone: they give Rank a
 * buffer whose last place ends up as the answer, and a filler that also bounds which values can
 * enter. The sorts and quickSelect reorder the caller's list, the quick ones by way of partition.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/OrderStatistics.h"

#include <algorithm>
#include <cfloat>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/OrderStatistics.h"

float heapMedian3(const float* nine) {
    float ranked[5];
    // The fifth largest of nine is the median.
    return Rank({nine, 9}, ranked, -FLT_MAX, std::greater());
}

float FindThirdMin(const float* list, short n) {
    float ranked[3];
    return n < 4 ? list[0] : Rank({list, static_cast<size_t>(n)}, ranked, FLT_MAX, std::less());
}

void RankFloat(const float* list, float& top, float& bottom, unsigned int n, unsigned int k) {
    std::vector<float> ranked(std::max(k, 1u));
    // Rank refills the buffer each time, so both calls can share it. Three values with k = 5
    // answer -16383 and 16383.
    top = Rank({list, n}, ranked, -16383, std::greater());
    bottom = Rank({list, n}, ranked, 16383, std::less());
}

// The first `k` of room for 24.
static std::span<float> Room(float (&ranked)[24], int k) { return {ranked, static_cast<size_t>(std::clamp(k, 1, 24))}; }
float BubbleSelectNthTop(const float* list, int n, int k) {
    float ranked[24];
    return Rank({list, static_cast<size_t>(n)}, Room(ranked, k), -65536, std::greater());
}
float BubbleSelectNthBtm(const float* list, int n, int k) {
    float ranked[24];
    return Rank({list, static_cast<size_t>(n)}, Room(ranked, k), 65536, std::less());
}

void InsertionSort(float* list, int n) {
    for (int i = 1; i < n; ++i)
        for (int at = i; at > 0 && list[at] > list[at - 1]; --at) std::swap(list[at], list[at - 1]);
}

// Sorts one channel by itself, so colours mix: with two channels, (1, 5) and (2, 3) become (2, 5)
// and (1, 3).
static void SortChannel(FColorFloat32* list, int n, float FColorFloat32::*channel) {
    for (int i = 1; i < n; ++i)
        for (int at = i; at > 0 && list[at].*channel > list[at - 1].*channel; --at)
            std::swap(list[at].*channel, list[at - 1].*channel);
}
void InsertionSort(FColorFloat32* list, int n) {
    SortChannel(list, n, &FColorFloat32::r);
    InsertionSort3(list, n);
}
void InsertionSort3(FColorFloat32* list, int n) {
    SortChannel(list, n, &FColorFloat32::g);
    SortChannel(list, n, &FColorFloat32::b);
}

int partition(float* list, int* indices, int lo, int hi) {
    auto exchange = [&](int a, int b) {
        std::swap(list[a], list[b]);
        if (indices) std::swap(indices[a], indices[b]);
    };
    // What lies from lo up to end is at most the pivot, which stays at hi until the scan is over:
    // 3, 1, 2 becomes 1, 3, 2, then 1, 2, 3, and the answer is 1.
    int end = lo;
    for (int i = lo; i < hi; ++i)
        if (list[i] <= list[hi]) exchange(i, end++);
    exchange(end, hi);
    return end;
}
int partition(float* list, int lo, int hi) { return partition(list, nullptr, lo, hi); }

void quickSort(float* list, int lo, int hi) {
    // Recurses into the left part and loops over the right; the pivot already has its place.
    while (lo < hi) {
        int middle = partition(list, lo, hi);
        quickSort(list, lo, middle - 1);
        lo = middle + 1;
    }
}

float quickSelect(float* list, int* indices, int lo, int hi, int k) {
    // Needs k within lo to hi. Only the side that holds k is divided further.
    while (lo < hi) {
        int middle = partition(list, indices, lo, hi);
        if (middle == k) break;
        if (middle < k)
            lo = middle + 1;
        else
            hi = middle - 1;
    }
    return list[k];
}
float quickSelect(float* list, int lo, int hi, int k) { return quickSelect(list, nullptr, lo, hi, k); }
