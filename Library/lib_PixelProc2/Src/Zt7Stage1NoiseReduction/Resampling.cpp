#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

ResampleParams ComputeResampleParams(float scale) {
    if (!(scale >= 0.125f)) throw FExceptionPixelProc2("ComputeResampleParams: the scale is below 1/8");
    constexpr int kPhases = ResampleParams::kMostPhases;
    const float density = std::min(scale, 1.f), reach = 1 / density;  // in samples of the source
    auto placeOf = [scale](int sample) { return static_cast<float>(sample + 1) / scale + 0.5f * (1 - 1 / scale); };
    auto firstTapOf = [&](int sample) { return static_cast<int>(std::floor(placeOf(sample) - reach)); };

    ResampleParams params{};
    for (int phase = 0; phase < kPhases; ++phase) {
        float* weights = params.weights[phase];
        for (int tap = 0; tap < ResampleParams::kMostTaps; ++tap) {
            const float distance = std::abs(placeOf(phase) - static_cast<float>(firstTapOf(phase) + tap + 1));
            weights[tap] = (1 - std::min(distance * density, 1.f)) * density;
            if (weights[tap] > 0) params.taps = std::max(params.taps, tap + 1);
        }
        const float sum = std::accumulate(weights, weights + ResampleParams::kMostTaps, 0.f);
        for (int tap = 0; tap < ResampleParams::kMostTaps; ++tap) weights[tap] /= sum;
        params.step[phase] = firstTapOf(phase + 1) - firstTapOf(phase);
    }
    params.start = firstTapOf(0);

    const float first = params.weights[0][0];
    auto repeats = [&](int phase) {
        const float own = params.weights[phase][0];
        return std::abs(own - first) < 0.001f * std::max(own, first);
    };
    for (params.phases = 1; params.phases < kPhases && !repeats(params.phases);) ++params.phases;
    for (int phase = 0; params.phases == kPhases && phase < kPhases; ++phase) {
        const float own = params.weights[phase][0];
        FDebugPrintf("   %g         %g\n", static_cast<double>(own), static_cast<double>(own - first));
    }
    return params;
}

RowResampler::RowResampler(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params, int cols)
    : m_Source(source),
      m_Params(params),
      m_iCols(cols),
      m_aAcross(static_cast<size_t>(params.taps), {-1, std::vector<float>(static_cast<size_t>(cols) * 3)}),
      m_aRow(static_cast<size_t>(cols)) {}

const float* RowResampler::Across(int sourceRow) {
    auto& [inRing, samples] = m_aAcross[static_cast<size_t>(sourceRow % m_Params.taps)];
    if (inRing == sourceRow) return samples.data();
    inRing = sourceRow;

    const FPixelClassFlt32RGB* from = m_Source.GetRowPtr(sourceRow);
    const int last = m_Source.GetCols() - 1, taps = m_Params.taps, phases = m_Params.phases;
    float* to = samples.data();
    for (int x = 0, phase = 0, first = m_Params.start; x < m_iCols; ++x, to += 3) {
        const float* weights = m_Params.weights[phase];
        float r = 0, g = 0, b = 0;
        for (int t = 0; t < taps; ++t) {
            const FPixelClassFlt32RGB& tap = from[std::clamp(first + t, 0, last)];
            r += weights[t] * tap.r;
            g += weights[t] * tap.g;
            b += weights[t] * tap.b;
        }
        to[0] = r, to[1] = g, to[2] = b;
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
    const int first = std::accumulate(steps, steps + phase, m_Params.start + y / m_Params.phases * period);
    auto rowOf = [&](int tap) { return Across(std::clamp(first + tap, 0, m_Source.GetRows() - 1)); };
    const float *rows[ResampleParams::kMostTaps] = {rowOf(0)}, *weights = m_Params.weights[phase];
    for (int t = 1; t < taps; ++t) rows[t] = rowOf(t);
    float* to = &m_aRow[0].r;
    for (int i = 0; i < 3 * m_iCols; ++i) {
        float sum = weights[0] * rows[0][i];
        for (int t = 1; t < taps; ++t) sum += weights[t] * rows[t][i];
        to[i] = sum;
    }
}

const FPixelClassFlt32RGB* RowResampler::Row(int y) {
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
        RowResampler resampler(source, params, target.GetCols());
        for (int y = first; y <= last; ++y) std::copy_n(resampler.Row(y), target.GetCols(), target.GetRowPtr(y));
    });
}
