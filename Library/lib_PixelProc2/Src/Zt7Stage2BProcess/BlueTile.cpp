/*
 * Copies a piece of the plane with its border into memory of its own, where single outlying pixels
 * can be calmed. Load fills the raw samples first, with a row more at top and bottom, as the
 * outlier test looks at all eight neighbours. The second buffer then gets the corrected samples,
 * or a plain copy without a noise model, and is the one that Row gives out.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueTile.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using FPixelProc2::NoiseModelOf;

// Room at the left is rounded up to whole eights: a border of 5 gets 8 columns and lines of 544,
// one of 9 gets 16 and 560.
BlueTile::BlueTile(int border)
    : m_iBorder(border),
      m_iLeft(std::max((border + 7) / 8 * 8, kLeft)),
      m_iLine(kLine + 2 * (m_iLeft - kLeft)),
      m_afRaw(static_cast<size_t>(kRows + 2 * border + 2) * static_cast<size_t>(m_iLine)),
      m_afClean(static_cast<size_t>(kRows + 2 * border) * static_cast<size_t>(m_iLine)) {}

void BlueTile::Load(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, int x, int y,
                    const NoiseModelOf<double>* noise) {
    const int cols = plane.GetCols(), line = m_iLine, left = x - m_iLeft;  // column of the first sample
    m_Place = FPoint(x, y);
    m_iLastRow = plane.GetRows() - 1 - y;
    const int first = std::max(left, 0), last = std::min(left + line, cols);
    for (int row = -m_iBorder - 1; row <= kRows + m_iBorder; ++row) {
        const FPixelClassFlt32Mono* from = plane.GetRowPtr(std::clamp(y + row, 0, plane.GetRows() - 1));
        // Shifted by `left`, so that the plane's own columns serve as index.
        float* to = m_afRaw.data() + (row + m_iBorder + 1) * line - left;
        constexpr float kMost = 1 << 20;  // far beyond all signals, so that sums stay exact
        for (int i = first; i < last; ++i) to[i] = Limit(from[i].v, -kMost, kMost);
        std::fill(to + left, to + first, to[first]);
        std::fill(to + last, to + left + line, to[last - 1]);
    }
    if (noise)
        BlueOutlierRemoval(*noise);
    else
        std::copy_n(m_afRaw.begin() + line, m_afClean.size(), m_afClean.begin());
}

void BlueTile::BlueOutlierRemoval(const NoiseModelOf<double>& noise) {
    const FPixelProc2::NoiseModel about = noise;
    auto variance = [&noise](Double4 v) { return noise.Variance(v < 0 ? -v : v); };
    const auto line = static_cast<size_t>(m_iLine);
    // The raw samples begin a row earlier, so the same index means the row above there. Results go
    // to the other buffer, and a corrected pixel can't affect its neighbours' tests. Of 544
    // columns 1 to 536 are written; a border of 5 needs 3 to 524.
    for (size_t i = 0; i < m_afClean.size(); i += line)
        for (size_t x = 1; x + 9 <= line; x += 8) {
            const float *upper = &m_afRaw[i + x], *own = upper + line, *lower = own + line;
            const Float8 v = LoadFloat8(own);
            Float8 largest = Max8(LoadFloat8(own - 1), LoadFloat8(own + 1)),
                   smallest = Min8(LoadFloat8(own - 1), LoadFloat8(own + 1));
            for (const float* row : {upper, lower})
                for (int dx = -1; dx <= 1; ++dx) {
                    Float8 neighbour = LoadFloat8(row + dx);
                    largest = Max8(largest, neighbour);
                    smallest = Min8(smallest, neighbour);
                }
            // Looked at more closely only where it may be so.
            const Float8 above = v - largest, below = smallest - v, most = Max8(above, below);
            Float8 clean = v;
            // Squaring hides the sign, hence the test for > 0. With neighbours from 90 to 100, a
            // variance of 225 and v = 120, 400 exceeds 225, then 20 exceeds 15, and the pixel
            // becomes 100.
            if (Any8((most > 0) & (most * most > about.Variance(Abs8(v)) * 0.999f))) {
                const Float8 noiseHere = Sqrt8(InDoubles(variance, v));
                clean = above > noiseHere ? largest : below > noiseHere ? smallest : v;
            }
            StoreFloat8(&m_afClean[i + x], clean);
        }
}
