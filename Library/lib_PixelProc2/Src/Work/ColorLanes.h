#pragma once

#include <cstring>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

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
Color8 ConvertInDoubles(const Convert& convert, const Color8& c) {
    Double4 r[2], g[2], b[2];
    for (int i = 0; i < 2; ++i) {
        r[i] = ToDouble4(Half8(c.r, i)), g[i] = ToDouble4(Half8(c.g, i)), b[i] = ToDouble4(Half8(c.b, i));
        convert(r[i], g[i], b[i]);
    }
    auto join = [](const Double4(&v)[2]) { return Join8(ToFloat4(v[0]), ToFloat4(v[1])); };
    return {join(r), join(g), join(b)};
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
