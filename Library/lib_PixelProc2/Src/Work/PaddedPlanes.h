#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <memory>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// What a window filter reads for a band of rows: the channels of a picture as planes of floats, with borders that
// repeat the edge. A window then needs no test of its place, and eight pixels lie side by side for the lanes of a
// vector. Samples that are endless or no number become 0: they would spoil every window around them, even with no
// weight.
//
// Each plane holds the rows firstRow - padY to lastRow + padY and the columns -padX to cols + padX - 1, and sixteen
// more that may be read but mean nothing.
class PaddedPlanes {
public:
    template <class Pixel>
    PaddedPlanes(const FPixmapTemplate<Pixel>& source, int firstRow, int lastRow, int padX, int padY)
        : m_iFirst(firstRow - padY),
          m_iRows(lastRow - firstRow + 1 + 2 * padY),
          m_iPadX(padX),
          m_llLine(source.GetCols() + 2 * padX + 16),
          m_pSamples(new float[static_cast<size_t>(m_llLine * m_iRows) * kChannels<Pixel>]) {
        using Sample = typename Pixel::Sample;
        const int cols = source.GetCols();
        for (int y = m_iFirst; y < m_iFirst + m_iRows; ++y) {
            auto from = reinterpret_cast<const Sample*>(source.GetRowPtr(std::clamp(y, 0, source.GetRows() - 1)));
            for (int c = 0; c < kChannels<Pixel>; ++c) {
                float* row = Line(c, y);
                for (int x = 0; x < cols; ++x) row[x] = ToFinite(from[x * kChannels<Pixel> + c]);
                std::fill(row - padX, row, row[0]);
                std::fill(row + cols, row + cols + padX + 16, row[cols - 1]);
            }
        }
    }

    // Column 0 of a row, which counts as in the picture.
    const float* Row(int channel, int y) const { return const_cast<PaddedPlanes*>(this)->Line(channel, y); }
    int64_t GetLine() const { return m_llLine; }  // from a row to the next, in samples

private:
    template <class Pixel>
    static constexpr int kChannels = sizeof(Pixel) / sizeof(typename Pixel::Sample);
    template <class Sample>
    static float ToFinite(Sample sample) {
        const auto v = static_cast<float>(sample);
        return std::is_integral_v<Sample> || std::abs(v) <= std::numeric_limits<float>::max() ? v : 0;
    }
    float* Line(int channel, int y) {
        return m_pSamples.get() + (int64_t{channel} * m_iRows + y - m_iFirst) * m_llLine + m_iPadX;
    }

    int m_iFirst;
    int m_iRows;
    int m_iPadX;
    int64_t m_llLine;
    std::unique_ptr<float[]> m_pSamples;
};
