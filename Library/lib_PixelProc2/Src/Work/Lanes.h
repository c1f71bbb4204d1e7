#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <type_traits>

// Four neighbouring values at a time. Operators work lane by lane and give the same bits as on single values.
using Int4 = int32_t __attribute__((vector_size(16)));
using Float4 = float __attribute__((vector_size(16)));
using Double4 = double __attribute__((vector_size(32)));

// Four samples from any address.
inline Int4 LoadInt4(const uint16_t* p) { return reinterpret_cast<Int4>(_mm_cvtepu16_epi32(_mm_loadu_si64(p))); }
inline Int4 LoadInt4(const int16_t* p) { return reinterpret_cast<Int4>(_mm_cvtepi16_epi32(_mm_loadu_si64(p))); }
inline Int4 LoadInt4(const uint8_t* p) { return reinterpret_cast<Int4>(_mm_cvtepu8_epi32(_mm_loadu_si32(p))); }
inline Float4 LoadFloat4(const float* p) { return _mm_loadu_ps(p); }
template <class Whole>
Float4 LoadFloat4(const Whole* p) {
    return __builtin_convertvector(LoadInt4(p), Float4);
}

inline Double4 ToDouble4(Float4 v) { return Double4{v[0], v[1], v[2], v[3]}; }
inline Double4 ToDouble4(Double4 v) { return v; }
inline Float4 ToFloat4(Double4 v) { return _mm256_cvtpd_ps(v); }
inline Int4 ToInt4(Double4 v) { return __builtin_convertvector(v, Int4); }  // cut off towards 0

// Adds in the precision of the sum.
inline void Add(Float4& sum, Float4 v) { sum += v; }
inline void Add(Double4& sum, Float4 v) { sum += ToDouble4(v); }

// The sums of neighbours: two of a, two of b.
inline Int4 AddPairs(Int4 a, Int4 b) {
    return reinterpret_cast<Int4>(_mm_hadd_epi32(reinterpret_cast<__m128i>(a), reinterpret_cast<__m128i>(b)));
}
inline Double4 AddPairs(Double4 a, Double4 b) { return _mm256_permute4x64_pd(_mm256_hadd_pd(a, b), 0b11011000); }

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

// Eight neighbouring samples at a time, for filters: a pixel in each lane, its sums in registers.
using Int8 = int32_t __attribute__((vector_size(32)));
using Float8 = float __attribute__((vector_size(32)));

inline Float8 LoadFloat8(const float* p) { return _mm256_loadu_ps(p); }
inline Float8 LoadFloat8(const uint16_t* p) {
    return _mm256_cvtepi32_ps(_mm256_cvtepu16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(p))));
}
inline Float8 LoadFloat8(const int16_t* p) {
    return _mm256_cvtepi32_ps(_mm256_cvtepi16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(p))));
}
inline void StoreFloat8(float* p, Float8 v) { _mm256_storeu_ps(p, v); }
inline Int8 LoadInt8(const int32_t* p) {
    return reinterpret_cast<Int8>(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(p)));
}
// Of fewer than 8 samples the others are 0 and are not touched.
inline Float8 LoadFloat8(const float* p, int count) {
    if (count >= 8) return LoadFloat8(p);
    float few[8] = {};
    std::copy_n(p, count, few);
    return LoadFloat8(few);
}
inline void StoreFloat8(float* p, Float8 v, int count) {
    if (count >= 8) return StoreFloat8(p, v);
    for (int i = 0; i < count; ++i) p[i] = v[i];
}
inline Float8 AllFloat8(float v) { return _mm256_set1_ps(v); }
inline Float8 ToFloat8(Int8 v) { return __builtin_convertvector(v, Float8); }
// Cut off towards 0. A lane that does not fit becomes the smallest number: compare as float first.
inline Int8 ToInt8(Float8 v) { return reinterpret_cast<Int8>(_mm256_cvttps_epi32(v)); }
// The smaller and the larger; `b` where one of them is not a number.
inline Float8 Min8(Float8 a, Float8 b) { return _mm256_min_ps(a, b); }
inline Float8 Max8(Float8 a, Float8 b) { return _mm256_max_ps(a, b); }
inline Float8 Abs8(Float8 v) { return _mm256_andnot_ps(AllFloat8(-0.0f), v); }
inline Float8 Sqrt8(Float8 v) { return _mm256_sqrt_ps(v); }
// The nearest whole number, halves upwards; for values below 2^22.
inline Float8 RoundHalfUp8(Float8 v) {
    Float8 nearest = _mm256_round_ps(v, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
    return v - nearest == 0.5f ? nearest + 1 : nearest;
}
inline bool Any8(Int8 mask) {
    return !_mm256_testz_si256(reinterpret_cast<__m256i>(mask), reinterpret_cast<__m256i>(mask));
}
// table[index]. Single loads take half the time of the machine's own gather.
inline Float8 Gather8(const float* table, Int8 index) {
    auto lanes = reinterpret_cast<__m256i>(index);
    auto four = [table](__m128i i) {
        auto low = static_cast<uint64_t>(_mm_cvtsi128_si64(i)), high = static_cast<uint64_t>(_mm_extract_epi64(i, 1));
        return Float4{table[static_cast<uint32_t>(low)], table[low >> 32], table[static_cast<uint32_t>(high)],
                      table[high >> 32]};
    };
    return _mm256_set_m128(four(_mm256_extracti128_si256(lanes, 1)), four(_mm256_castsi256_si128(lanes)));
}
// table[index] in the lanes that the mask (0 or -1) names, 0 in the others, whose index may be anything.
inline Float8 Gather8(const float* table, Int8 index, Int8 mask) {
    return _mm256_mask_i32gather_ps(_mm256_setzero_ps(), table, reinterpret_cast<__m256i>(index),
                                    reinterpret_cast<__m256>(mask), 4);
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

// Four rows side by side: each column stands in the lanes of a vector. `count` is 4 or more.
template <class Sample>
void ToColumns(const Sample* const (&rows)[4], int count, Float4* columns) {
    for (int x = 0; x < count; x += 4) {
        int at = std::min(x, count - 4);
        Float4 v[4] = {LoadFloat4(rows[0] + at), LoadFloat4(rows[1] + at), LoadFloat4(rows[2] + at),
                       LoadFloat4(rows[3] + at)};
        Transpose4(v);
        for (int i = 0; i < 4; ++i) columns[at + i] = v[i];
    }
}

// Makes samples of computed values: kept within the limits, if there are any, and whole numbers cut off towards 0. What
// is added before or after that rounds them.
template <class Sample>
struct Conversion {
    static constexpr bool kWhole = std::is_integral_v<Sample>;
    double low = std::numeric_limits<Sample>::lowest(), high = std::numeric_limits<Sample>::max();
    double before = 0, after = 0;
    bool limits = kWhole;

    auto operator()(Double4 values) const {
        if (limits) values = Limit(values + before, low, high) + after;
        if constexpr (kWhole)
            return ToInt4(values);
        else
            return ToFloat4(values);
    }
};

// Four neighbouring rows that are worked on side by side. Behind the last one it fills up the four.
struct FourRows {
    int rows[4];

    FourRows(int first, int last) {
        for (int i = 0; i < 4; ++i) rows[i] = std::min(first + i, last);
    }
    int operator[](int i) const { return rows[i]; }
};

// And back. `convert` makes vectors of samples; `columns` has room for a multiple of 4.
template <class Sample, class Lanes, class Convert>
void ToRows(const Lanes* columns, int count, const Convert& convert, Sample* const (&rows)[4]) {
    for (int x = 0; x < count; x += 4) {
        decltype(convert(ToDouble4(*columns))) v[4];
        for (int i = 0; i < 4; ++i) v[i] = convert(ToDouble4(columns[x + i]));
        Transpose4(v);
        for (int i = 0; i < 4; ++i)
            if (x + 4 <= count)
                StoreSamples(rows[i] + x, v[i]);
            else
                for (int k = 0; x + k < count; ++k) rows[i][x + k] = static_cast<Sample>(v[i][k]);
    }
}
