#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

RowResampler::RowResampler(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params, int cols)
    : m_Source(source), m_Params(params), m_iCols(cols), m_aRow(static_cast<size_t>(cols)) {
    for (auto& row : m_aAcross) row.samples.resize(static_cast<size_t>(cols) * 3);
}

const float* RowResampler::Across(int sourceRow) {
    auto& [inRing, samples] = m_aAcross[sourceRow % 4];
    if (inRing == sourceRow) return samples.data();
    inRing = sourceRow;

    const FPixelClassFlt32RGB* from = m_Source.GetRowPtr(sourceRow);
    const int last = m_Source.GetCols() - 1;
    float* to = samples.data();
    for (int x = 0, first = m_Params.start; x < m_iCols; first += m_Params.step[x % 2], ++x, to += 3) {
        const float* weights = m_Params.weights[x % 2];
        float r = 0, g = 0, b = 0;
        for (int t = 0; t < m_Params.taps; ++t) {
            const FPixelClassFlt32RGB& tap = from[std::clamp(first + t, 0, last)];
            r += weights[t] * tap.r;
            g += weights[t] * tap.g;
            b += weights[t] * tap.b;
        }
        to[0] = r, to[1] = g, to[2] = b;
    }
    return samples.data();
}

template <int taps>
void RowResampler::SumDown(int y) {
    const int first = m_Params.start + y / 2 * (m_Params.step[0] + m_Params.step[1]) + y % 2 * m_Params.step[0];
    const float *rows[taps], *weights = m_Params.weights[y % 2];
    for (int t = 0; t < taps; ++t) rows[t] = Across(std::clamp(first + t, 0, m_Source.GetRows() - 1));
    float* to = &m_aRow[0].r;
    for (int i = 0; i < 3 * m_iCols; ++i) {
        float sum = weights[0] * rows[0][i];
        for (int t = 1; t < taps; ++t) sum += weights[t] * rows[t][i];
        to[i] = sum;
    }
}

const FPixelClassFlt32RGB* RowResampler::Row(int y) {
    m_Params.taps == 4 ? SumDown<4>(y) : SumDown<2>(y);
    return m_aRow.data();
}

void ResampleImage(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params) {
    ForRowBands(static_cast<uint32_t>(target.GetRows()), NumSysCores(), [&](int first, int last) {
        RowResampler resampler(source, params, target.GetCols());
        for (int y = first; y <= last; ++y) std::copy_n(resampler.Row(y), target.GetCols(), target.GetRowPtr(y));
    });
}
