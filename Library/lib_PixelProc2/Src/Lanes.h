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

inline Double4 ToDouble4(Float4 v) { return Double4{v[0], v[1], v[2], v[3]}; }
inline Double4 ToDouble4(Double4 v) { return v; }
inline Float4 ToFloat4(Double4 v) { return _mm256_cvtpd_ps(v); }
inline Int4 ToInt4(Double4 v) { return __builtin_convertvector(v, Int4); }  // cut off towards 0

// Adds in the precision of the sum.
inline void Add(Float4& sum, Float4 v) { sum += v; }
inline void Add(Double4& sum, Float4 v) { sum += ToDouble4(v); }

// Values kept within low to high. Not-a-number becomes `low`.
inline Double4 Limit(Double4 v, double low, double high) {
    v = v > low ? v : low;
    return v < high ? v : high;
}

// Four samples to any address. Whole numbers must fit.
inline void StoreSamples(float* p, Float4 v) { _mm_storeu_ps(p, v); }
inline void StoreSamples(uint16_t* p, Int4 v) {
    auto lanes = reinterpret_cast<__m128i>(v);
    _mm_storeu_si64(p, _mm_packus_epi32(lanes, lanes));
}
inline void StoreSamples(int16_t* p, Int4 v) {
    auto lanes = reinterpret_cast<__m128i>(v);
    _mm_storeu_si64(p, _mm_packs_epi32(lanes, lanes));
}
inline void StoreSamples(uint8_t* p, Int4 v) {
    auto lanes = reinterpret_cast<__m128i>(v);
    lanes = _mm_packus_epi32(lanes, lanes);
    _mm_storeu_si32(p, _mm_packus_epi16(lanes, lanes));
}

// Turn four rows into four columns.
template <class Lanes>
void Transpose4(Lanes (&v)[4]) {
    Lanes ab01 = __builtin_shufflevector(v[0], v[1], 0, 4, 1, 5),
          ab23 = __builtin_shufflevector(v[0], v[1], 2, 6, 3, 7);
    Lanes cd01 = __builtin_shufflevector(v[2], v[3], 0, 4, 1, 5),
          cd23 = __builtin_shufflevector(v[2], v[3], 2, 6, 3, 7);
    v[0] = __builtin_shufflevector(ab01, cd01, 0, 1, 4, 5);
    v[1] = __builtin_shufflevector(ab01, cd01, 2, 3, 6, 7);
    v[2] = __builtin_shufflevector(ab23, cd23, 0, 1, 4, 5);
    v[3] = __builtin_shufflevector(ab23, cd23, 2, 3, 6, 7);
}
inline void Transpose4(Double4 (&v)[4]) {  // in steps that the machine has
    __m256d ab02 = _mm256_unpacklo_pd(v[0], v[1]), ab13 = _mm256_unpackhi_pd(v[0], v[1]);
    __m256d cd02 = _mm256_unpacklo_pd(v[2], v[3]), cd13 = _mm256_unpackhi_pd(v[2], v[3]);
    v[0] = _mm256_permute2f128_pd(ab02, cd02, 0x20);
    v[1] = _mm256_permute2f128_pd(ab13, cd13, 0x20);
    v[2] = _mm256_permute2f128_pd(ab02, cd02, 0x31);
    v[3] = _mm256_permute2f128_pd(ab13, cd13, 0x31);
}
