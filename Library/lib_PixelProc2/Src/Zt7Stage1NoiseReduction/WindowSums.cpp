#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowSums.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/WideLanes.h"

namespace {

constexpr float kLargeWeights = 74;  // so many are 0.75 and more

// exp(-8/2047 x) for x from -16 to 16 as a polynomial, fitted until every weight had the bits of the table.
constexpr double kCurve[] = {1.0000000003, -0.00390815813, 7.636849e-06, -9.9511e-09, 9.729e-12};
constexpr auto kThird = static_cast<float>(kCurve[3]), kFourth = static_cast<float>(kCurve[4]);

}  // namespace

RangeWeights::RangeWeights(float threshold) {
    int used = 0;
    for (int i = 0; i < kSize; ++i) {
        weight[i] = static_cast<float>(std::exp(-8.0 * i / (kSize - 1)));
        if (weight[i] >= threshold) used = i + 1;
    }
    std::fill(weight + used, weight + kSize + 1, 0.f);
    limit = static_cast<float>(used);

    for (int i = 0; i < 16; ++i) {
        const double middle = std::exp(-8.0 * (32 * i) / (kSize - 1));
        auto split = [middle](double factor, float& exact, float& rest) {
            exact = static_cast<float>(std::round(middle * factor * 0x1p24) / 0x1p24);
            rest = static_cast<float>(middle * factor - static_cast<double>(exact));
        };
        split(kCurve[0], curves.line[i], curves.rest[i]);
        split(kCurve[1], curves.slope[i], curves.restSlope[i]);
        curves.bend[i] = static_cast<float>(middle * kCurve[2]);
    }
}

namespace {

namespace EightLanes {

using Lanes = Float8;
using Wholes = Int8;
Lanes Load(const float* p) { return LoadFloat8(p); }
Wholes LoadWholes(const int32_t* p) { return LoadInt8(p); }
void Store(float* p, Lanes v) { StoreFloat8(p, v); }
Lanes All(float v) { return AllFloat8(v); }
Lanes Fma(Lanes a, Lanes b, Lanes c) { return _mm256_fmadd_ps(a, b, c); }
Lanes CutOff(Lanes v) { return _mm256_round_ps(v, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC); }
Lanes Only(Wholes mask, Lanes v) { return Only8(mask, v); }
inline Lanes LookUp(const RangeWeights& weights, Lanes place) {
    return Gather8(weights.weight, ToInt8(Min8(place, AllFloat8(weights.limit))));
}
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowLoop.h"

}  // namespace EightLanes

WIDE_LANES_BEGIN
namespace SixteenLanes {

using Lanes = Float16;
using Wholes = Int16;
Lanes Load(const float* p) { return _mm512_loadu_ps(p); }
Wholes LoadWholes(const int32_t* p) { return reinterpret_cast<Wholes>(_mm512_loadu_si512(p)); }
void Store(float* p, Lanes v) { _mm512_storeu_ps(p, v); }
Lanes All(float v) { return _mm512_set1_ps(v); }
Lanes Fma(Lanes a, Lanes b, Lanes c) { return _mm512_fmadd_ps(a, b, c); }
Lanes CutOff(Lanes v) { return _mm512_roundscale_ps(v, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC); }
Lanes Only(Wholes mask, Lanes v) { return mask ? v : Lanes{}; }
inline Lanes LookUp(const RangeWeights& weights, Lanes place) {
    if (weights.limit <= RangeWeights::kCurvedWeights) {  // working them out takes less time than sixteen loads
        // Added to a number whose last bit stands for 32, a place leaves the number of its curve in the lowest bits.
        const Lanes x = CutOff(place), number = x + 0x1.8p28f, k = x - (number - 0x1.8p28f);
        auto pick = [i = _mm512_castps_si512(number)](const float* table) -> Lanes {
            return _mm512_permutexvar_ps(i, Load(table));
        };
        const RangeWeights::Curves& curves = weights.curves;
        const Lanes line = pick(curves.line);
        Lanes rest = Fma(All(kFourth), k, All(kThird)) * line;
        for (const float* table : {curves.bend, curves.restSlope, curves.rest}) rest = Fma(rest, k, pick(table));
        return Fma(k, pick(curves.slope), line) + rest;
    }
    const __m512i i = _mm512_cvttps_epi32(_mm512_min_ps(place, All(weights.limit)));
    auto half = [&](__m256i lanes) { return Gather8(weights.weight, reinterpret_cast<Int8>(lanes)); };
    return _mm512_insertf32x8(_mm512_castps256_ps512(half(_mm512_castsi512_si256(i))),
                              half(_mm512_extracti32x8_epi32(i, 1)), 1);
}
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowLoop.h"

}  // namespace SixteenLanes
WIDE_LANES_END

}  // namespace

std::span<const WindowAdder> GetWindowAdders() {
    static constexpr WindowAdder kAdders[] = {{8, EightLanes::AddUp}, {16, SixteenLanes::AddUp}};
    return {kAdders, HasWideLanes() ? 2u : 1u};
}
