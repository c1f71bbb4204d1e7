/*
 * Resizes float colour pictures with a triangle filter, which widens when a picture shrinks.
 * ComputeResampleParams works out taps and weights up to where their places repeat. RowResampler
 * then resamples source rows along themselves, keeps the last few in a ring and sums them
 * downwards into one row of the result. ResampleImage does so for bands of rows in parallel.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

using SampleTaps = RowResampler::SampleTaps;

static SampleTaps FindTaps(double scale, int sample) {
    const double density = std::min(scale, 1.0), place = (sample + 0.5) / scale - 0.5;
    SampleTaps taps = {static_cast<int>(std::floor(place - 1 / density)) + 1, {}};
    double weights[ResampleParams::kMostTaps], sum = 0;
    for (int tap = 0; tap < ResampleParams::kMostTaps; ++tap)
        sum += weights[tap] = std::max(1 - std::abs(place - taps.first - tap) * density, 0.0);
    std::ranges::transform(weights, taps.weights, [sum](double weight) { return static_cast<float>(weight / sum); });
    return taps;
}

ResampleParams ComputeResampleParams(float scale) {
    // Put this way the test refuses NaN as well. At 1/8 the triangle is 16 source samples wide,
    // all that kMostTaps has room for.
    if (!(scale >= 0.125f)) throw FExceptionPixelProc2("ComputeResampleParams: the scale is below 1/8");
    constexpr int kPhases = ResampleParams::kMostPhases;
    ResampleParams params{};
    // Places repeat after a whole number of the source's samples, as exactly as a float can tell.
    double span = 0;
    auto repeats = [&] { return std::abs(span - std::round(span)) < 1e-7 * span; };
    // At scale 0.75 the spans are 1.33, 2.67 and 4, so there are 3 phases. The search ends at 64
    // without testing that count, which then stands for places that don't repeat.
    for (params.phases = 1; span = params.phases / double{scale}, params.phases < kPhases && !repeats();)
        ++params.phases;
    if (params.phases == kPhases) params.ownPlaces = scale;

    for (int phase = 0; phase < params.phases; ++phase) {
        const SampleTaps taps = FindTaps(scale, phase);
        std::ranges::copy(taps.weights, params.weights[phase]);
        for (int tap = params.taps; tap < ResampleParams::kMostTaps; ++tap)
            if (taps.weights[tap] > 0) params.taps = tap + 1;
        params.step[phase] = FindTaps(scale, phase + 1).first - taps.first;
    }
    params.start = FindTaps(scale, 0).first;
    if (!params.ownPlaces) {
        // The steps of a period must add up to its whole span, or a rounding error in FindTaps
        // would shift the picture further with every period. The last step takes up the
        // difference.
        int& last = params.step[params.phases - 1];
        last += static_cast<int>(std::lround(span)) - std::accumulate(params.step, params.step + params.phases, 0);
        return params;
    }

    // So many samples at most fit strictly inside the triangle: at scale 0.7071 it is 2.83 wide
    // and holds up to 3.
    params.taps = static_cast<int>(std::ceil(2 * std::max(1 / double{scale}, 1.0)));  // later samples may have more
    const float first = params.weights[0][0];
    for (const auto& weights : params.weights)
        FDebugPrintf("   %g         %g\n", static_cast<double>(weights[0]), static_cast<double>(weights[0] - first));
    return params;
}

RowResampler::RowResampler(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params, int cols)
    : m_Source(source),
      m_Params(params),
      m_iCols(cols),
      m_aAcross(static_cast<size_t>(params.taps), {-1, std::vector<float>(static_cast<size_t>(cols) * 3)}),
      m_aRow(static_cast<size_t>(cols)) {
    if (source.GetCols() < 1 || source.GetRows() < 1)
        throw FExceptionPixelProc2("RowResampler: the source has no pixels");
    for (int x = 0; params.ownPlaces && x < cols; ++x) m_aOwnTaps.push_back(FindTaps(params.ownPlaces, x));
}

const float* RowResampler::Across(int sourceRow) {
    // Rows less than `taps` apart have different slots, so the pointers that SumDown collects stay
    // valid until it has added them up.
    auto& [inRing, samples] = m_aAcross[static_cast<size_t>(sourceRow % m_Params.taps)];
    if (inRing == sourceRow) return samples.data();
    inRing = sourceRow;

    const FPixelClassFlt32RGB* from = m_Source.GetRowPtr(sourceRow);
    const int last = m_Source.GetCols() - 1, taps = m_Params.taps, phases = m_Params.phases;
    float* to = samples.data();
    auto addUp = [&](int first, const float* weights) {
        float r = 0, g = 0, b = 0;
        for (int t = 0; t < taps; ++t) {
            const FPixelClassFlt32RGB& tap = from[std::clamp(first + t, 0, last)];
            r += weights[t] * tap.r;
            g += weights[t] * tap.g;
            b += weights[t] * tap.b;
        }
        to[0] = r, to[1] = g, to[2] = b;
        to += 3;
    };
    for (const SampleTaps& own : m_aOwnTaps) addUp(own.first, own.weights);
    if (m_Params.ownPlaces) return samples.data();
    for (int x = 0, phase = 0, first = m_Params.start; x < m_iCols; ++x) {
        addUp(first, m_Params.weights[phase]);
        first += m_Params.step[phase];
        if (++phase == phases) phase = 0;
    }
    return samples.data();
}

// With `knownTaps` of 0 there are as many as the parameters say.
template <int knownTaps>
void RowResampler::SumDown(int y) {
    const int taps = knownTaps ? knownTaps : m_Params.taps, phase = y % m_Params.phases;
    const int *steps = m_Params.step, period = std::accumulate(steps, steps + m_Params.phases, 0);
    // Whole periods are skipped at once, so rows may be asked for in any order. With kDoubleSize
    // row 3 has phase 1 and starts at -1 + 1 * 1 + 1 = 1: source rows 1 and 2 count 0.75 and 0.25.
    int first = std::accumulate(steps, steps + phase, m_Params.start + y / m_Params.phases * period);
    const float* weights = m_Params.weights[phase];
    SampleTaps own;
    if (m_Params.ownPlaces) own = FindTaps(m_Params.ownPlaces, y), first = own.first, weights = own.weights;
    auto rowOf = [&](int tap) { return Across(std::clamp(first + tap, 0, m_Source.GetRows() - 1)); };
    const float* rows[ResampleParams::kMostTaps] = {rowOf(0)};
    for (int t = 1; t < taps; ++t) rows[t] = rowOf(t);
    float* to = &m_aRow[0].r;
    for (int i = 0; i < 3 * m_iCols; ++i) {
        float sum = weights[0] * rows[0][i];
        for (int t = 1; t < taps; ++t) sum += weights[t] * rows[t][i];
        to[i] = sum;
    }
}

const FPixelClassFlt32RGB* RowResampler::Row(int y) {
    // The tap counts of kHalfSize and kDoubleSize get loops whose length the compiler knows.
    switch (m_Params.taps) {
        case 4:
            SumDown<4>(y);
            break;
        case 2:
            SumDown<2>(y);
            break;
        default:
            SumDown<0>(y);
    }
    return m_aRow.data();
}

void ResampleImage(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params) {
    ForRowBands(static_cast<uint32_t>(target.GetRows()), NumSysCores(), [&](int first, int last) {
        // One for each band, since Row() changes the ring and the row that it returns.
        RowResampler resampler(source, params, target.GetCols());
        for (int y = first; y <= last; ++y) std::copy_n(resampler.Row(y), target.GetCols(), target.GetRowPtr(y));
    });
}
