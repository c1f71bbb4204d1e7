/*
 * Gives Rank a buffer of exactly k places, so that its last one is the k-th lowest or highest
 * value.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/OrderStatistics.h"

#include <cfloat>
#include <functional>

template <size_t k>
static float Highest(const float* list, int n) {
    float ranked[k];
    return Rank({list, static_cast<size_t>(n)}, ranked, -FLT_MAX, std::greater());
}
template <size_t k>
static float Lowest(const float* list, int n) {
    float ranked[k];
    return Rank({list, static_cast<size_t>(n)}, ranked, FLT_MAX, std::less());
}

float FindSecondMin(const float* list, short n) { return n < 2 ? list[0] : Lowest<2>(list, n); }
float FindSecondMax(const float* list, short n) { return n < 2 ? list[0] : Highest<2>(list, n); }
// Three values aren't ranked either: 5, 1, 9 answers 5.
float FindThirdMax(const float* list, short n) { return n < 4 ? list[0] : Highest<3>(list, n); }
