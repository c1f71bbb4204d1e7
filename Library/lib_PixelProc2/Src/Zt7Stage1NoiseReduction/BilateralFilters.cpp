/*
 * Smooths colours by replacing each pixel with a weighted mean of its window, the weights falling
 * with distance in units of noise. The public functions differ mainly in the `varianceAt` they
 * build, which gives the noise of eight pixels at a time. `FilterByFactors` may wrap it to bring
 * in the brightness factors, and `Filter` does the work: it walks padded strips of the source,
 * turns variances into table steps, has an adder sum weights and colours, divides the sums and
 * writes the target. Each strip has its own sums and writes only its own rows.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "Library/lib_PixelProc2/Src/Work/ForStrips.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/HighlightFade.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/WindowSums.h"

using namespace FPixelProc2;
using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;
using GainMap = FPixmapTemplate<FPixelClassFlt32Mono>;

namespace {

// Makes windows shrink with brightness.
void Shrink(Windows& windows, int count, int32_t* reach) {
    // `side` comes in as the full radius. With radius 7, a fade of 0 gives 5, made even as 6, so
    // 13 pixels on a side; a fade of 1 gives 7, made even as 8, which min() takes back to 7. With
    // radius 5 `most` is 0 and min() undoes the step to 6, so such windows keep their size.
    const auto most = static_cast<float>(windows.side - 5);
    int narrowest = windows.side, widest = 0;
    for (int i = 0; i < count; i += 8) {
        const Color8 centers = {LoadFloat8(windows.r + i), LoadFloat8(windows.g + i), LoadFloat8(windows.b + i)};
        const Int8 own = ToInt8(HighlightFade(Brightest(centers), 448.21875, 1) * most + 5);
        const Int8 even = own + (own & 1);
        for (int k = 0; k < 8; ++k) {
            reach[i + k] = std::min(even[k], windows.side);
            narrowest = std::min(narrowest, reach[i + k]);
            widest = std::max(widest, reach[i + k]);
        }
    }
    // The pixels of a group are added up together, so the window must be as wide as the widest of
    // them needs; `differ` tells that some reach less far, by their entry in `reach`.
    windows.differ = narrowest != widest;
    windows.side = widest;
    // Sideways keeps both heights. SidewaysAndUp leaves `down` alone, which may already be cut off
    // at the bottom of the picture.
    if (windows.shrinks != Shrinks::Sideways) windows.up = widest;
    if (windows.shrinks == Shrinks::AllRound) windows.down = widest;
}

// `varianceAt(center, x, y)` gives the noise of eight pixels, some or all of which may lie behind the last column;
// `finish(mean)` gives what is written.
template <class VarianceAt, class Finish>
void Filter(const Picture& target, const Picture& source, const BFData& settings, Shrinks shrinks,
            const VarianceAt& varianceAt, const Finish& finish) {
    const RangeWeights weights(settings.m_fWeightThreshold);
    const WindowAdder adder = GetWindowAdders().back();
    // Makes a summed distance of 8, after scaling, land on step 2047. With a noise scaling of 1
    // this is 255.875, so a squared difference of 8 variances gives 8 x 255.875 = 2047.
    const float scale = 2047 / (8 / settings.m_fNoiseScaling);
    const int cols = source.GetCols(), rows = source.GetRows(), radius = settings.m_iWindow / 2;
    const int step = settings.m_bSkipColumns && shrinks == Shrinks::Sideways ? 2 : 1;
    ForStrips(source, radius, [&](const PaddedPlanes& planes, int first, int last) {
        WindowSums sums(radius);
        for (int y = first; y <= last; ++y) {
            // Looked up once a row and by each strip for itself, so a cancelled picture mixes
            // finished rows with rows the target held before.
            if (settings.m_pCancel && *settings.m_pCancel) return;
            const float *r = planes.Row(0, y), *g = planes.Row(1, y), *b = planes.Row(2, y);
            // Only AllRound reads the repeated rows below the picture. Otherwise, with 100 rows
            // and radius 7, row 97 looks down just 2 rows and the last row none.
            const int down = shrinks == Shrinks::AllRound ? radius : std::min(radius, rows - 1 - y);
            auto centerAt = [=](int x) { return Color8{LoadFloat8(r + x), LoadFloat8(g + x), LoadFloat8(b + x)}; };
            for (int x = 0; x < cols; x += adder.lanes) {
                // Never below 0, whatever comes from a damaged file: steps are places in a table.
                for (int i = 0; i < adder.lanes; i += 8)
                    sums.factors.Set(i, ForChannels([&](Float8 v) { return Max8(Float8{}, scale / v); },
                                                    varianceAt(centerAt(x + i), x + i, y)));
                Windows windows = {r + x, g + x, b + x, planes.GetLine(), radius, down, radius, step, shrinks};
                if (settings.m_bShrinkWindow) Shrink(windows, adder.lanes, sums.reach);
                adder.AddUp(windows, weights, sums);
                // A group may reach past the last column, since the columns needn't be a multiple
                // of the lanes. Eights wholly outside are skipped here, and the count given to
                // StoreColor8 cuts the last one.
                for (int i = 0; i < adder.lanes && x + i < cols; i += 8) {
                    const Float8 weight = LoadFloat8(sums.weights + i);
                    const Color8 mean = ForChannels([&](Float8 sum) { return sum / weight; }, sums.colors.Get(i));
                    // Without a weight above 0, which includes NaN, the division gives nothing
                    // usable and the pixel keeps its own colour. It still goes through `finish`,
                    // so that it ends up on the same scale as its neighbours.
                    StoreColor8(target.GetRowPtr(y) + x + i, finish(Select8(weight > 0, mean, centerAt(x + i))),
                                std::min(8, cols - x - i));
                }
            }
        }
    });
}

constexpr auto AsItIs = [](const Color8& mean) { return mean; };

// The same with the factors of the settings, if there are any.
template <class VarianceAt, class Finish>
void FilterByFactors(const Picture& target, const Picture& source, const BFData& settings, Shrinks shrinks,
                     const VarianceAt& varianceAt, const Finish& finish) {
    const PixAdaptLUT* factors = settings.m_pNoiseAdaptLUT;
    if (!factors) return Filter(target, source, settings, shrinks, varianceAt, finish);
    auto adaptedAt = [&](const Color8& center, int x, int y) {
        const Float8 factor = factors->At((center.r + center.g + center.b) * 0.33f);
        // Dividing the variance by the factor is the same as multiplying the noise scaling by it.
        // A factor of 0 makes a positive variance infinite and thus the step 0, so that every
        // pixel of the window counts in full.
        return ForChannels([factor](Float8 v) { return v / factor; }, varianceAt(center, x, y));
    };
    Filter(target, source, settings, shrinks, adaptedAt, finish);
}

Color8 NotBelowBlack(const Color8& color) {
    return ForChannels([](Float8 v) { return Max8(v, Float8{}); }, color);
}

// What takes the gains of eight pixels back.
Float8 UndoGains(const GainMap& gains, int x, int y) {
    // Pixels behind the last column and those whose gain isn't above 0 keep 1, which leaves colour
    // and variance as they are. For x past the end the count is negative and the loop doesn't run.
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
        const Color8 variance = noise.Estimate_Noise_Variance(center);
        Int8 marked;
        // -1 sets all bits of a lane, as Select8 needs for a mask. The test of the column comes
        // first, so that `marks` isn't read behind its row.
        for (int i = 0; i < 8; ++i) marked[i] = x + i < cols && *marks.PixelAt(x + i, y) == 1 ? -1 : 0;
        if (!Any8(marked)) return variance;
        auto mixed = [&](const double* m) {
            return InDoubles([m](Double4 r, Double4 g, Double4 b) { return m[0] * r + m[1] * g + m[2] * b; },
                             variance.r, variance.g, variance.b);
        };
        // The matrix is stored row by row: each row weighs the three variances into the new one of
        // a channel. Unmarked pixels among the eight keep their own variance.
        const double* m = kMixedNoise.m;
        return Select8(marked, {mixed(m), mixed(m + 3), mixed(m + 6)}, variance);
    };
    const Color8 all = AllColor8(gains);
    // The division comes after the averaging, as the distances are measured between balanced
    // colours. No gain may be 0 here.
    FilterByFactors(target, guide, settings, Shrinks::AllRound, varianceAt,
                    [&](const Color8& mean) { return mean / all; });
}

void BilateralFilterRGBZt7(const Picture& target, const Picture& source, const SensorNoise& noise,
                           const BFData& settings) {
    if (const GainMap* gains = settings.m_pGainMap) {
        // The noise model holds for levels before the gain, so the level is taken back first and
        // the variance brought forward again. With a gain of 2, `undo` is 0.5: a pixel of 200 is
        // looked up at 100, and its variance is multiplied by 4.
        auto varianceAt = [&](const Color8& center, int x, int y) {
            const Float8 undo = UndoGains(*gains, x, y);
            const Color8 variance = noise.Estimate_Noise_Variance(NotBelowBlack(center) * undo);
            return ForChannels([undo](Float8 v) { return v / (undo * undo); }, variance);
        };
        return Filter(target, source, settings, Shrinks::Sideways, varianceAt, AsItIs);
    }
    auto varianceAt = [&](const Color8& center, int, int) { return noise.Estimate_Noise_Variance(center); };
    FilterByFactors(target, source, settings, Shrinks::Sideways, varianceAt, AsItIs);
}

void BilateralFilterRGBZt7(const Picture& target, const Picture& source, const ColorNoiseModelOf<double>& noise,
                           const PresentFrames& frames, const BFData& settings) {
    auto varianceAt = [&](const Color8& center, int, int) {
        return CalculateNoiseVar(NotBelowBlack(center), noise, frames);
    };
    Filter(target, source, settings, Shrinks::Sideways, varianceAt, AsItIs);
}

PixAdaptLUT MakeComposedNoiseAdaptLUT() {
    // Up to 8192 the smoothing is as set; from 10240 the factor is 0 and whole windows are
    // averaged. The table is entered with 0.33 times the channel sum, so a grey of 10000 is looked
    // up at 9900.
    constexpr int32_t kLevels[] = {0, 8192, 10240, 16384};
    constexpr double kFactors[] = {1, 1, 0, 0};
    PixAdaptLUT factors(kFactors, kLevels, 4, 16384);
    if (!factors.IsAvailable()) throw std::bad_alloc();
    return factors;
}

void BilateralFilterRGBZt7Preview(const Picture& target, const Picture& source, const SensorNoise& noise,
                                  const GainMap* gains, const PresentFrames* frames, const BFData& settings) {
    auto varianceAt = [&](const Color8& center, int x, int y) {
        // Without gains `undo` is 1 and the division below changes nothing, so one function serves
        // a plain exposure, one with gains and a composition.
        const Float8 undo = gains ? UndoGains(*gains, x, y) : AllFloat8(1);
        const Color8 color = NotBelowBlack(center);
        const Color8 variance =
            frames ? CalculateNoiseVar(color, noise.model, *frames) : noise.Estimate_Noise_Variance(color * undo);
        return ForChannels([undo](Float8 v) { return v / (undo * undo); }, variance);
    };
    if (gains || frames) return Filter(target, source, settings, Shrinks::SidewaysAndUp, varianceAt, AsItIs);
    FilterByFactors(target, source, settings, Shrinks::SidewaysAndUp, varianceAt, AsItIs);
}
