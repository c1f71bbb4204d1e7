#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "Library/lib_PixelProc2/Src/Work/ForStrips.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/HighlightFade.h"

using namespace FPixelProc2;
using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;
using GainMap = FPixmapTemplate<FPixelClassFlt32Mono>;

namespace {

// The weight of a pixel by its distance from the centre, in steps of 1/2047 of exp(-8).
struct RangeWeights {
    static constexpr int kSize = 2048;
    float weight[kSize];
    float limit;  // from here on all weights are 0

    explicit RangeWeights(float threshold) {
        int used = 0;
        for (int i = 0; i < kSize; ++i) {
            weight[i] = static_cast<float>(std::exp(-8.0 * i / (kSize - 1)));
            if (weight[i] >= threshold) used = i + 1;
        }
        limit = static_cast<float>(used);
    }
};

// The first weights of the table, from 1 down to 0.75, in the same bits but in half the time of a look-up: there
// exp(-8/2047 x) is 1 - 65568 x / 2^24, which is exact for whole x, and a rest too small for its own errors to show.
constexpr float kLargeWeights = 74;
Float8 LargeWeight(Float8 step) {
    auto fma = [](Float8 a, Float8 b, Float8 c) -> Float8 { return _mm256_fmadd_ps(a, b, c); };
    const Float8 x = _mm256_round_ps(step, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
    Float8 rest = AllFloat8(-0x1.e658fap-48f);
    for (float c : {0x1.5423a4p-37f, -0x1.55c97cp-27f, 0x1.003ffp-17f, -0x1.f64b58p-31f})
        rest = fma(rest, x, AllFloat8(c));
    return fma(rest, x, fma(x, AllFloat8(-65568.f / (1 << 24)), AllFloat8(1)));
}

// Half the width of the window at a colour, where it shrinks with brightness.
int RadiusAt(float brightest, int radius) {
    double level = RoundHalfUp(Limit(brightest - 448.21875, 1.0, 14343.0)) - 1;
    int own = static_cast<int>(static_cast<float>(HighlightFade(level)) * static_cast<float>(radius - 5) + 5);
    return std::min(own + own % 2, radius);
}

// In which directions windows shrink. Only square ones repeat the picture's last row below it.
enum class Shrinks { AllRound, Sideways, SidewaysAndUp };

// The windows around eight neighbouring pixels.
struct Window {
    const float *r, *g, *b;  // the first of the pixels in padded planes
    int64_t line;
    int up, down, side;  // how far it reaches
};

// The mean of what looks like the centre. `factors` take squared differences to steps of the weights. With `ownReach`
// each lane leaves out what is farther off than its `reach`, in the directions in which windows shrink. Of the columns
// every `step`th counts, from the first one of a window on.
template <int step, bool largeWeights, bool ownReach = false>
Color8 Average(const Window& window, const Color8& center, const Color8& factors, const RangeWeights& weights,
               Int8 reach = Int8{}, Shrinks shrinks = {}) {
    const Float8 limit = AllFloat8(weights.limit);
    Float8 weightSum{};
    Color8 sum{};
    for (int dy = -window.up; dy <= window.down; ++dy) {
        const int64_t row = dy * window.line;
        const bool shrinksHere = shrinks == Shrinks::AllRound || (shrinks == Shrinks::SidewaysAndUp && dy < 0);
        for (int dx = -window.side; dx <= window.side; dx += ownReach ? 1 : step) {
            const Color8 color = {LoadFloat8(window.r + row + dx), LoadFloat8(window.g + row + dx),
                                  LoadFloat8(window.b + row + dx)};
            const Color8 apart = color - center;
            const Color8 distance = factors * (apart * apart);
            const Float8 place = distance.r + distance.g + distance.b + 0.5f;
            Int8 counts = place < limit;  // before the conversion: far colours don't fit whole numbers
            if constexpr (ownReach) counts &= reach >= std::max(std::abs(dx), shrinksHere ? std::abs(dy) : 0);
            if constexpr (ownReach && step > 1) counts &= (reach + dx) % step == 0;
            const Float8 weight =
                largeWeights ? Only8(counts, LargeWeight(place)) : Gather8(weights.weight, ToInt8(place), counts);
            weightSum += weight;
            sum = sum + color * weight;
        }
    }
    return Select8(weightSum > 0, ForChannels([&](Float8 s) { return s / weightSum; }, sum), center);
}

// The same where windows shrink with brightness.
template <int step>
Color8 AverageShrunk(Window window, const Color8& center, const Color8& factors, const RangeWeights& weights,
                     Shrinks shrinks) {
    const Float8 brightest = Max8(Max8(center.r, center.g), center.b);
    Int8 reach;
    int narrowest = window.side, widest = 0;
    for (int i = 0; i < 8; ++i) {
        reach[i] = RadiusAt(brightest[i], window.side);
        narrowest = std::min(narrowest, reach[i]);
        widest = std::max(widest, reach[i]);
    }
    window.side = widest;
    if (shrinks != Shrinks::Sideways) window.up = widest;
    if (shrinks == Shrinks::AllRound) window.down = widest;
    if (narrowest == widest) return Average<step, false>(window, center, factors, weights);
    return Average<step, false, true>(window, center, factors, weights, reach, shrinks);
}

// `varianceAt(center, x, y)` gives the noise of eight pixels, `finish(mean)` what is written.
template <int step = 1, class VarianceAt, class Finish>
void Filter(const Picture& target, const Picture& source, const BFData& settings, Shrinks shrinks,
            const VarianceAt& varianceAt, const Finish& finish) {
    const RangeWeights weights(settings.m_fWeightThreshold);
    const float scale = 2047 / (8 / settings.m_fNoiseScaling);
    const int cols = source.GetCols(), rows = source.GetRows(), radius = settings.m_iWindow / 2;
    ForStrips(source, radius, [&](const PaddedPlanes& planes, int first, int last) {
        for (int y = first; y <= last; ++y) {
            if (settings.m_pCancel && *settings.m_pCancel) return;
            const float *r = planes.Row(0, y), *g = planes.Row(1, y), *b = planes.Row(2, y);
            const int down = shrinks == Shrinks::AllRound ? radius : std::min(radius, rows - 1 - y);
            for (int x = 0; x < cols; x += 8) {
                const Window window = {r + x, g + x, b + x, planes.GetLine(), radius, down, radius};
                const Color8 center = {LoadFloat8(r + x), LoadFloat8(g + x), LoadFloat8(b + x)};
                // Never below 0, whatever comes from a damaged file: steps are places in a table.
                const Color8 factors =
                    ForChannels([&](Float8 v) { return Max8(Float8{}, scale / v); }, varianceAt(center, x, y));
                const Color8 mean =
                    settings.m_bShrinkWindow         ? AverageShrunk<step>(window, center, factors, weights, shrinks)
                    : weights.limit <= kLargeWeights ? Average<step, true>(window, center, factors, weights)
                                                     : Average<step, false>(window, center, factors, weights);
                StoreColor8(target.GetRowPtr(y) + x, finish(mean), std::min(8, cols - x));
            }
        }
    });
}

template <class VarianceAt>
void FilterColorsAsTheyAre(const Picture& target, const Picture& source, const BFData& settings,
                           const VarianceAt& varianceAt) {
    auto keep = [](const Color8& mean) { return mean; };
    if (settings.m_bSkipColumns)
        Filter<2>(target, source, settings, Shrinks::Sideways, varianceAt, keep);
    else
        Filter(target, source, settings, Shrinks::Sideways, varianceAt, keep);
}

Color8 NotBelowBlack(const Color8& color) {
    return ForChannels([](Float8 v) { return Max8(v, Float8{}); }, color);
}

// What takes the gains of eight pixels back.
Float8 UndoGains(const GainMap& gains, int x, int y) {
    Float8 undo = AllFloat8(1);
    for (int i = 0; i < std::min(8, gains.GetCols() - x); ++i)
        if (const float gain = *gains.PixelAt(x + i, y); gain > 0) undo[i] = 1 / gain;
    return undo;
}

}  // namespace

void BilateralFilterRGBZt7UVPrefilter(const Picture& target, const Picture& guide,
                                      const FPixmapTemplate<FPixelClass8Mono>& marks, const SensorNoise& noise,
                                      const FColorFloat32& gains, const BFData& settings) {
    const int cols = guide.GetCols();
    auto varianceAt = [&](const Color8& center, int x, int y) {
        Color8 variance = noise.Estimate_Noise_Variance(center);
        Int8 marked;
        for (int i = 0; i < 8; ++i) marked[i] = x + i < cols && *marks.PixelAt(x + i, y) == 1 ? -1 : 0;
        if (!Any8(marked)) return variance;
        auto mixed = [&](const double* m) {
            return InDoubles([m](Double4 r, Double4 g, Double4 b) { return m[0] * r + m[1] * g + m[2] * b; },
                             variance.r, variance.g, variance.b);
        };
        const double* m = kMixedNoise.m;
        return Select8(marked, {mixed(m), mixed(m + 3), mixed(m + 6)}, variance);
    };
    const Color8 all = AllColor8(gains);
    Filter(target, guide, settings, Shrinks::AllRound, varianceAt, [&](const Color8& mean) { return mean / all; });
}

void BilateralFilterRGBZt7(const Picture& target, const Picture& source, const SensorNoise& noise,
                           const BFData& settings) {
    if (const GainMap* gains = settings.m_pGainMap) {
        return FilterColorsAsTheyAre(target, source, settings, [&](const Color8& center, int x, int y) {
            const Float8 undo = UndoGains(*gains, x, y);
            const Color8 variance = noise.Estimate_Noise_Variance(NotBelowBlack(center) * undo);
            return ForChannels([undo](Float8 v) { return v / (undo * undo); }, variance);
        });
    }
    if (const PixAdaptLUT* factors = settings.m_pNoiseAdaptLUT) {
        return FilterColorsAsTheyAre(target, source, settings, [&](const Color8& center, int, int) {
            const Float8 factor = factors->At((center.r + center.g + center.b) * 0.33f);
            return ForChannels([factor](Float8 v) { return v / factor; }, noise.Estimate_Noise_Variance(center));
        });
    }
    FilterColorsAsTheyAre(target, source, settings,
                          [&](const Color8& center, int, int) { return noise.Estimate_Noise_Variance(center); });
}

void BilateralFilterRGBZt7(const Picture& target, const Picture& source, const ColorNoiseModelOf<double>& noise,
                           const PresentFrames& frames, const BFData& settings) {
    FilterColorsAsTheyAre(target, source, settings, [&](const Color8& center, int, int) {
        return CalculateNoiseVar(NotBelowBlack(center), noise, frames);
    });
}

PixAdaptLUT MakeComposedNoiseAdaptLUT() {
    constexpr int32_t kLevels[] = {0, 8192, 10240, 16384};
    constexpr double kFactors[] = {1, 1, 0, 0};
    PixAdaptLUT factors(kFactors, kLevels, 4, 16384);
    if (!factors.IsAvailable()) throw std::bad_alloc();
    return factors;
}

void BilateralFilterRGBZt7Preview(const Picture& target, const Picture& source, const SensorNoise& noise,
                                  const GainMap* gains, const PresentFrames* frames, const BFData& settings) {
    auto varianceAt = [&](const Color8& center, int x, int y) {
        const Float8 undo = gains ? UndoGains(*gains, x, y) : AllFloat8(1);
        const Color8 color = NotBelowBlack(center);
        const Color8 variance =
            frames ? CalculateNoiseVar(color, noise.model, *frames) : noise.Estimate_Noise_Variance(color * undo);
        return ForChannels([undo](Float8 v) { return v / (undo * undo); }, variance);
    };
    Filter(target, source, settings, Shrinks::SidewaysAndUp, varianceAt, [](const Color8& mean) { return mean; });
}
