#pragma once

#include <cstring>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"

// Eight neighbouring pixels of a colour picture, a channel in each vector.
struct Color8 {
    Float8 r, g, b;
};

inline Color8 operator+(const Color8& x, const Color8& y) { return {x.r + y.r, x.g + y.g, x.b + y.b}; }
inline Color8 operator-(const Color8& x, const Color8& y) { return {x.r - y.r, x.g - y.g, x.b - y.b}; }
inline Color8 operator*(const Color8& x, const Color8& y) { return {x.r * y.r, x.g * y.g, x.b * y.b}; }
inline Color8 operator/(const Color8& x, const Color8& y) { return {x.r / y.r, x.g / y.g, x.b / y.b}; }
inline Color8 operator*(const Color8& x, Float8 f) { return {x.r * f, x.g * f, x.b * f}; }
inline Color8 AllColor8(const FColorFloat32& c) { return {AllFloat8(c.r), AllFloat8(c.g), AllFloat8(c.b)}; }

// What `f` makes of each channel of the colours.
template <class F, class... Colors>
Color8 ForChannels(const F& f, const Colors&... c) {
    return {f(c.r...), f(c.g...), f(c.b...)};
}
inline Color8 Select8(Int8 mask, const Color8& x, const Color8& y) {
    return ForChannels([mask](Float8 a, Float8 b) { return mask ? a : b; }, x, y);
}

// The lanes that the mask (0 or -1) names, 0 in the others, whatever stands there.
inline Float8 Only8(Int8 mask, Float8 v) { return reinterpret_cast<Float8>(mask & reinterpret_cast<Int8>(v)); }
inline Float4 Half8(Float8 v, int half) { return half ? _mm256_extractf128_ps(v, 1) : _mm256_castps256_ps128(v); }
inline Float8 Join8(Float4 low, Float4 high) { return _mm256_set_m128(high, low); }

// Works in double precision on single-precision lanes and narrows the result. The second form changes all channels of
// a colour together: `convert` takes references to them.
template <class F, class... Lanes>
Float8 InDoubles(const F& f, Lanes... v) {
    return Join8(ToFloat4(f(ToDouble4(Half8(v, 0))...)), ToFloat4(f(ToDouble4(Half8(v, 1))...)));
}
template <class Convert>
[[gnu::always_inline]] inline Color8 ConvertInDoubles(const Convert& convert, const Color8& c) {
    Double4 r[2], g[2], b[2];
    for (int i = 0; i < 2; ++i) {
        r[i] = ToDouble4(Half8(c.r, i)), g[i] = ToDouble4(Half8(c.g, i)), b[i] = ToDouble4(Half8(c.b, i));
        convert(r[i], g[i], b[i]);
    }
    auto join = [](const Double4(&v)[2]) { return Join8(ToFloat4(v[0]), ToFloat4(v[1])); };
    return {join(r), join(g), join(b)};
}

// v / divisor in a quarter of the time that a division takes: the product with the reciprocal, and what that misses.
// Bit for bit the same, for results between 1e-30 and 1e30 and for 0.
inline Float8 Divide8(Float8 v, float divisor) {
    const Float8 reciprocal = AllFloat8(1 / divisor), quotient = v * reciprocal;
    return _mm256_fmadd_ps(_mm256_fnmadd_ps(quotient, AllFloat8(divisor), v), reciprocal, quotient);
}

// The nearest whole numbers, halves upwards (as RoundHalfUp of one value).
inline Double4 RoundHalfUp(Double4 v) {
    return _mm256_round_pd(v + 1.5e-8, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
}

// From and to interleaved memory. Of fewer than 8 pixels the others are 0 and are not touched.
inline Color8 LoadColor8(const FPixelClassFlt32RGB* pixels, int count = 8) {
    auto p = reinterpret_cast<const float*>(pixels);
    float few[24];
    if (count < 8) {
        std::memset(few, 0, sizeof few);
        std::memcpy(few, p, static_cast<size_t>(count) * sizeof *pixels);
        p = few;
    }
    auto halves = [p](int at) { return _mm256_set_m128(_mm_loadu_ps(p + at + 12), _mm_loadu_ps(p + at)); };
    __m256 rgbr = halves(0), gbrg = halves(4), brgb = halves(8);
    __m256 rg = _mm256_shuffle_ps(gbrg, brgb, _MM_SHUFFLE(2, 1, 3, 2));
    __m256 gb = _mm256_shuffle_ps(rgbr, gbrg, _MM_SHUFFLE(1, 0, 2, 1));
    return {_mm256_shuffle_ps(rgbr, rg, _MM_SHUFFLE(2, 0, 3, 0)), _mm256_shuffle_ps(gb, rg, _MM_SHUFFLE(3, 1, 2, 0)),
            _mm256_shuffle_ps(gb, brgb, _MM_SHUFFLE(3, 0, 3, 1))};
}
inline void StoreColor8(FPixelClassFlt32RGB* pixels, const Color8& c, int count = 8) {
    __m256 rg = _mm256_shuffle_ps(c.r, c.g, _MM_SHUFFLE(2, 0, 2, 0));
    __m256 gb = _mm256_shuffle_ps(c.g, c.b, _MM_SHUFFLE(3, 1, 3, 1));
    __m256 br = _mm256_shuffle_ps(c.b, c.r, _MM_SHUFFLE(3, 1, 2, 0));
    __m256 rgbr = _mm256_shuffle_ps(rg, br, _MM_SHUFFLE(2, 0, 2, 0));
    __m256 gbrg = _mm256_shuffle_ps(gb, rg, _MM_SHUFFLE(3, 1, 2, 0));
    __m256 brgb = _mm256_shuffle_ps(br, gb, _MM_SHUFFLE(3, 1, 3, 1));
    float few[24];
    float* p = count < 8 ? few : reinterpret_cast<float*>(pixels);
    _mm256_storeu_ps(p, _mm256_permute2f128_ps(rgbr, gbrg, 0x20));
    _mm256_storeu_ps(p + 8, _mm256_permute2f128_ps(brgb, rgbr, 0x30));
    _mm256_storeu_ps(p + 16, _mm256_permute2f128_ps(gbrg, brgb, 0x31));
    if (count < 8) std::memcpy(pixels, few, static_cast<size_t>(count) * sizeof *pixels);
}

// The same for pictures of 16 bits; colours from 0 to 65535 are cut off to whole numbers.
//
// Eight pixels fill three vectors of eight words. A channel's words lie at different places in each of them, so blends
// collect them in one vector, and a single shuffle puts them in order.
inline __m128i TakeWords3(__m128i a, __m128i b, __m128i c) {  // words 0, 3, 6 of a, 1, 4, 7 of b, 2, 5 of c
    return _mm_blend_epi16(_mm_blend_epi16(a, b, 0b10010010), c, 0b00100100);
}
inline Color8 LoadColor8(const FPixelClass48RGB* pixels, int count = 8) {
    FPixelClass48RGB few[8] = {};
    if (count < 8) std::memcpy(few, pixels, static_cast<size_t>(count) * sizeof *pixels), pixels = few;
    auto from = reinterpret_cast<const __m128i*>(pixels);
    const __m128i a = _mm_loadu_si128(from), b = _mm_loadu_si128(from + 1), c = _mm_loadu_si128(from + 2);
    auto lanes = [](__m128i words, __m128i order) -> Float8 {
        return _mm256_cvtepi32_ps(_mm256_cvtepu16_epi32(_mm_shuffle_epi8(words, order)));
    };
    return {lanes(TakeWords3(a, b, c), _mm_setr_epi8(0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15, 4, 5, 10, 11)),
            lanes(TakeWords3(c, a, b), _mm_setr_epi8(2, 3, 8, 9, 14, 15, 4, 5, 10, 11, 0, 1, 6, 7, 12, 13)),
            lanes(TakeWords3(b, c, a), _mm_setr_epi8(4, 5, 10, 11, 0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15))};
}
inline void StoreColor8(FPixelClass48RGB* pixels, const Color8& color, int count = 8) {
    auto words = [](Float8 v, __m128i order) {
        const __m256i whole = _mm256_cvttps_epi32(v);
        return _mm_shuffle_epi8(_mm_packus_epi32(_mm256_castsi256_si128(whole), _mm256_extracti128_si256(whole, 1)),
                                order);
    };
    const __m128i r = words(color.r, _mm_setr_epi8(0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15, 4, 5, 10, 11));
    const __m128i g = words(color.g, _mm_setr_epi8(10, 11, 0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15, 4, 5));
    const __m128i b = words(color.b, _mm_setr_epi8(4, 5, 10, 11, 0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15));
    FPixelClass48RGB few[8];
    auto to = reinterpret_cast<__m128i*>(count < 8 ? few : pixels);
    _mm_storeu_si128(to, TakeWords3(r, g, b));
    _mm_storeu_si128(to + 1, TakeWords3(b, r, g));
    _mm_storeu_si128(to + 2, TakeWords3(g, b, r));
    if (count < 8) std::memcpy(pixels, few, static_cast<size_t>(count) * sizeof *pixels);
}

// Writes `work(colours, x)` of the eight pixels from column x on, all along a row. Both rows may be the same.
template <class From, class To, class Work>
void ForColor8(const From* from, To* to, int cols, const Work& work) {
    for (int x = 0; x < cols; x += 8) StoreColor8(to + x, work(LoadColor8(from + x, cols - x), x), cols - x);
}

inline Color8 operator*(const FColorMatrix& matrix, const Color8& c) {
    auto multiply = [m = matrix.m](Double4& r, Double4& g, Double4& b) {
        const Double4 x = m[0] * r + m[1] * g + m[2] * b, y = m[3] * r + m[4] * g + m[5] * b;
        b = m[6] * r + m[7] * g + m[8] * b;
        r = x, g = y;
    };
    return ConvertInDoubles(multiply, c);
}

// x to the power of y, for x from 0 on; everything to the power of 0 is 1.
inline Float8 Power8(Float8 x, Float8 y) {
    alignas(32) float power[8], exponent[8];
    StoreFloat8(power, x);
    StoreFloat8(exponent, y);
    for (int i = 0; i < 8; ++i) power[i] = Power(power[i], exponent[i]);
    return x > 0 ? LoadFloat8(power) : y == 0 ? AllFloat8(1) : Float8{};
}
inline Float8 Exp8(Float8 x) {
    alignas(32) float lanes[8];
    StoreFloat8(lanes, x);
    for (float& lane : lanes) lane = Exp(lane);
    return LoadFloat8(lanes);
}
