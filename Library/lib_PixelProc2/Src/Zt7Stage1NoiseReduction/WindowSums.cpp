/*
 * Builds the table of weights for a bilateral filter and offers the summing of its windows in
 * lanes of 8 and of 16 floats. Each width has a namespace with the same small set of names, and
 * WindowLoop.inc is included in both, so that one loop is compiled for either kind of lanes.
 * Weights of small steps are computed by FewWeights, while AllWeights looks them up in the table.
 * GetWindowAdders hands out the versions that the processor can run.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowSums.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/WideLanes.h"

RangeWeights::RangeWeights(float threshold) {
    auto exact = [](int step) { return std::exp(-8.0 * step / (kSize - 1)); };
    int used = 0;
    for (int i = 0; i < kSize; ++i) {
        weight[i] = static_cast<float>(exact(i));
        // The weights fall steadily, so `used` ends just behind the last one that reaches the
        // threshold. The entry at `limit` is then 0, even if all 2048 weights are kept, for which
        // the table has one entry more.
        if (weight[i] >= threshold) used = i + 1;
    }
    std::fill(weight + used, weight + kSize + 1, 0.f);
    limit = static_cast<float>(used);

    auto split = [exact](int step, float& factor, float& rest) {
        factor = static_cast<float>(exact(step));
        // What rounding to float lost, taken in double. With it a product of two factors comes
        // much closer to the true weight.
        rest = static_cast<float>(exact(step) - static_cast<double>(factor));
    };
    for (int i = 0; i < 16; ++i) split(32 * i, factors.coarse[i], factors.coarseRest[i]);
    for (int i = 0; i < 32; ++i) split(i, factors.fine[i], factors.fineRest[i]);
}

namespace {

// Each width has two ways to weights: a quicker one, when only the first of the table are used, and one for all.

namespace EightLanes {

using Lanes = Float8;
using Wholes = Int8;
Lanes Load(const float* p) { return LoadFloat8(p); }
Wholes LoadWholes(const int32_t* p) { return LoadInt8(p); }
void Store(float* p, Lanes v) { StoreFloat8(p, v); }
Lanes All(float v) { return AllFloat8(v); }
Lanes Only(Wholes mask, Lanes v) { return Only8(mask, v); }

// From 1 down to 0.75 exp(-8/2047 x) is 1 - 65568 x / 2^24, which is exact for whole x, and a rest too small for its
// own errors to show.
struct FewWeights {
    static constexpr float kMost = 74;

    explicit FewWeights(const RangeWeights&) {}
    Lanes operator()(Lanes place) const {
        // Cut off like an index into the table: place 73.9 gets the weight of step 73.
        const Lanes x = _mm256_round_ps(place, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
        Lanes rest = All(-0x1.e658fap-48f);
        for (float c : {0x1.5423a4p-37f, -0x1.55c97cp-27f, 0x1.003ffp-17f, -0x1.f64b58p-31f})
            rest = _mm256_fmadd_ps(rest, x, All(c));
        return _mm256_fmadd_ps(rest, x, _mm256_fmadd_ps(x, All(-65568.f / (1 << 24)), All(1)));
    }
};

struct AllWeights {
    const RangeWeights& weights;

    explicit AllWeights(const RangeWeights& all) : weights(all) {}
    Lanes operator()(Lanes place) const {
        // The limit comes before the conversion, so that a place far behind the table reads the 0
        // at `limit`.
        return Gather8(weights.weight, ToInt8(Min8(place, AllFloat8(weights.limit))));
    }
};

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowLoop.inc"

}  // namespace EightLanes

WIDE_LANES_BEGIN
namespace SixteenLanes {

using Lanes = Float16;
using Wholes = Int16;
Lanes Load(const float* p) { return _mm512_loadu_ps(p); }
Wholes LoadWholes(const int32_t* p) { return reinterpret_cast<Wholes>(_mm512_loadu_si512(p)); }
void Store(float* p, Lanes v) { _mm512_storeu_ps(p, v); }
Lanes All(float v) { return _mm512_set1_ps(v); }
Lanes Only(Wholes mask, Lanes v) { return mask ? v : Lanes{}; }

// Their factors fit into registers.
struct FewWeights {
    static constexpr float kMost = RangeWeights::kFactored;
    Lanes coarse, coarseRest, fine[2], fineRest[2];

    explicit FewWeights(const RangeWeights& weights)
        : coarse(Load(weights.factors.coarse)),
          coarseRest(Load(weights.factors.coarseRest)),
          fine{Load(weights.factors.fine), Load(weights.factors.fine + 16)},
          fineRest{Load(weights.factors.fineRest), Load(weights.factors.fineRest + 16)} {}
    Lanes operator()(Lanes place) const {
        // Place 100.7 gives i = 100, which takes coarse[3] for 96 steps and fine[4] for the other
        // 4. The permutations look only at the low 4 and 5 bits of their indices, so no remainder
        // is needed, but from 512 on they would start again at the large weights.
        const __m512i i = _mm512_cvttps_epi32(place), i32 = _mm512_srli_epi32(i, 5);
        const __m512 a = _mm512_permutexvar_ps(i32, coarse), aRest = _mm512_permutexvar_ps(i32, coarseRest);
        const __m512 b = _mm512_permutex2var_ps(fine[0], i, fine[1]);
        const __m512 bRest = _mm512_permutex2var_ps(fineRest[0], i, fineRest[1]);
        // The product of the two rests is left out, being far below the precision of a float.
        return _mm512_fmadd_ps(a, b, _mm512_fmadd_ps(a, bRest, aRest * b));
    }
};

struct AllWeights {
    const RangeWeights& weights;

    explicit AllWeights(const RangeWeights& all) : weights(all) {}
    Lanes operator()(Lanes place) const {
        const __m512i i = _mm512_cvttps_epi32(_mm512_min_ps(place, All(weights.limit)));
        auto half = [&](__m256i lanes) { return Gather8(weights.weight, reinterpret_cast<Int8>(lanes)); };
        return _mm512_insertf32x8(_mm512_castps256_ps512(half(_mm512_castsi512_si256(i))),
                                  half(_mm512_extracti32x8_epi32(i, 1)), 1);
    }
};

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowLoop.inc"

}  // namespace SixteenLanes
WIDE_LANES_END

}  // namespace

std::span<const WindowAdder> GetWindowAdders() {
    // The span is cut behind the first entry where there are no wide lanes, so the one for 16 has
    // to stay last.
    static constexpr WindowAdder kAdders[] = {{8, EightLanes::AddUp}, {16, SixteenLanes::AddUp}};
    return {kAdders, HasWideLanes() ? 2u : 1u};
}
