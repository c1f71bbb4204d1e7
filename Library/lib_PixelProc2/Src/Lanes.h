#pragma once

#include <immintrin.h>

#include <cstdint>

// Four neighbouring values at a time. Operators work lane by lane and give the same bits as on single values.
using Int4 = int32_t __attribute__((vector_size(16)));
using Float4 = float __attribute__((vector_size(16)));
using Double4 = double __attribute__((vector_size(32)));

// Four samples from any address.
inline Float4 LoadFloat4(float const* p) { return _mm_loadu_ps(p); }
inline Float4 LoadFloat4(uint16_t const* p) { return _mm_cvtepi32_ps(_mm_cvtepu16_epi32(_mm_loadu_si64(p))); }
inline Float4 LoadFloat4(int16_t const* p) { return _mm_cvtepi32_ps(_mm_cvtepi16_epi32(_mm_loadu_si64(p))); }
inline Float4 LoadFloat4(uint8_t const* p) { return _mm_cvtepi32_ps(_mm_cvtepu8_epi32(_mm_loadu_si32(p))); }

inline Double4 LoadDouble4(double const* p) { return _mm256_loadu_pd(p); }
inline void StoreDouble4(double* p, Double4 v) { _mm256_storeu_pd(p, v); }

inline Double4 ToDouble4(Float4 v) { return Double4{v[0], v[1], v[2], v[3]}; }
inline Double4 ToDouble4(Double4 v) { return v; }
inline Int4 ToInt4(Double4 v) { return __builtin_convertvector(v, Int4); }  // cut off towards 0

// Adds in the precision of the sum.
inline void Add(Float4& sum, Float4 v) { sum += v; }
inline void Add(Double4& sum, Float4 v) { sum += ToDouble4(v); }

// Values kept within low to high. Not-a-number becomes `low`.
inline Double4 Limit(Double4 v, double low, double high) {
    v = v > low ? v : low;
    return v < high ? v : high;
}

// Turns four rows into four columns.
template <class Lanes>
void Transpose4(Lanes (&v)[4]) {
    Lanes low01 = __builtin_shufflevector(v[0], v[1], 0, 4, 1, 5),
          high01 = __builtin_shufflevector(v[0], v[1], 2, 6, 3, 7);
    Lanes low23 = __builtin_shufflevector(v[2], v[3], 0, 4, 1, 5),
          high23 = __builtin_shufflevector(v[2], v[3], 2, 6, 3, 7);
    v[0] = __builtin_shufflevector(low01, low23, 0, 1, 4, 5);
    v[1] = __builtin_shufflevector(low01, low23, 2, 3, 6, 7);
    v[2] = __builtin_shufflevector(high01, high23, 0, 1, 4, 5);
    v[3] = __builtin_shufflevector(high01, high23, 2, 3, 6, 7);
}
