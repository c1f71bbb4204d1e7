/*
 * Takes the pattern out of the plane in two passes. Averages of four rows and of four columns go
 * into two views, one of them turned, so that the same search serves both directions. RowMarks and
 * ColumnMarks spread the marks it leaves over pixels, and a Puller draws those towards a smoothed
 * copy of half the size. The order matters: the first pass renews the averages of the rows it
 * changed, and the second pass searches these. Work runs in bands, and each band writes only rows
 * of its own.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/BPatternCorrection.h"

#include <cstdlib>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternView.h"

using Plane = PatternView::Plane;
using Mask = PatternView::Mask;

namespace {

// Has to be 4: AverageRows reads rows[0] to rows[3], and AverageColumns steps by a plain 4.
constexpr int kWidth = PatternView::kWidth;

// Columns become rows.
template <class Pixel>
void Turn(const FPixmapTemplate<Pixel>& from, const FPixmapTemplate<Pixel>& to) {
    constexpr int kTile = 16;
    ForRowBands(static_cast<uint32_t>(to.GetRows()), NumSysCores(), [&](int first, int last) {
        // Each pixel along a target row comes from another source row. Tiles keep the reads within
        // 16 source rows while y runs down, so these can stay in the cache.
        for (int left = 0; left < to.GetCols(); left += kTile)
            for (int y = first; y <= last; ++y)
                for (int x = left; x < std::min(left + kTile, to.GetCols()); ++x)
                    *to.PixelAt(x, y) = *from.PixelAt(y, x);
    });
}

// Pulls the marked pixels of two rows at a time to the level that the plane has there without its finest detail.
class Puller {
public:
    // The marks of column x are summed at index x + 1. The last load of eight may start at x + 2
    // with x = cols - 1 and so reach index cols + 8, which the ten spare entries cover.
    Puller(const Plane& plane, const Plane& half, float strength, float gain)
        : m_Plane(plane),
          m_fStrength(strength),
          m_fGain(gain),
          m_Smooth{{half, plane.GetCols()}, {half, plane.GetCols()}},
          m_abMarks(static_cast<size_t>(plane.GetCols())),
          m_afSums{std::vector<float>(m_abMarks.size() + 10), std::vector<float>(m_abMarks.size() + 10)} {}

    // The more of the nine pixels around it are marked, the further a pixel goes. `getMarks(y, row)` tells those of a
    // row, unless it has none and answers false. The outer `margin` columns stay. False when nothing changed.
    template <class GetMarks>
    bool Pull(int block, int margin, Search search, const GetMarks& getMarks);

private:
    // Const holds for the map, not for its pixels: Pull writes through it.
    const Plane& m_Plane;
    const float m_fStrength, m_fGain;
    SmoothRow m_Smooth[2];
    // Declared before the sums, because the constructor takes their size from it.
    std::vector<uint8_t> m_abMarks;
    std::vector<float> m_afSums[2];  // of the marks in three rows, with zeros on either side
};

template <class GetMarks>
bool Puller::Pull(int block, int margin, Search search, const GetMarks& getMarks) {
    bool any = false;
    // Together the two rows have neighbours in four: for block 5, rows 9 to 11 count for row 10
    // and rows 10 to 12 for row 11.
    for (int y = std::max(2 * block - 1, 0); y < std::min(2 * block + 3, m_Plane.GetRows()); ++y) {
        if (!getMarks(y, m_abMarks.data())) continue;
        // Cleared at the first row with marks, so a block without any costs no fill. The sums
        // still hold the last marked block until then.
        if (!any)
            for (std::vector<float>& sums : m_afSums) std::ranges::fill(sums, 0.0f);
        any = true;
        for (int i : {0, 1})
            if (std::abs(y - 2 * block - i) < 2)
                for (size_t x = 0; x < m_abMarks.size(); ++x) m_afSums[i][x + 1] += m_abMarks[x];
    }
    if (!any) return false;

    // The weights follow the distance: the upper row lies half a pixel from the middle of its own
    // block and one and a half from that of the block above, hence 0.75 and 0.25. For the lower
    // row it is the other way round. Block 0 passes -1 here.
    const float* smooth[2] = {m_Smooth[0].Make(block - 1, {0.25f, 0.75f}).data(),
                              m_Smooth[1].Make(block, {0.75f, 0.25f}).data()};
    float* rows[2] = {&m_Plane.GetRowPtr(2 * block)->v, &m_Plane.GetRowPtr(2 * block + 1)->v};
    // Rounded down to even, so that every pixel has its partner in the pair: 4001 columns with a
    // margin of 2 end at 3998.
    const int end = m_Plane.GetCols() / 2 * 2 - margin;
    for (int x = margin; x < end; x += 8) {
        Float8 marked[2], levels[2], wanted[2];
        for (int i : {0, 1}) {
            const float* sums = &m_afSums[i][static_cast<size_t>(x)];
            // Columns x - 1, x and x + 1 of the sums make the count over the nine pixels.
            marked[i] = LoadFloat8(sums) + LoadFloat8(sums + 1) + LoadFloat8(sums + 2);
            levels[i] = LoadFloat8(rows[i] + x, end - x);
            wanted[i] = LoadFloat8(smooth[i] + x, end - x);
        }
        if (!Any8((marked[0] + marked[1]) > 0)) continue;
        // Pixels are judged in pairs that lie along the lines of the pattern.
        auto average = [search](const Float8(&v)[2], int i) {
            const Float8 partner =
                search == Search::Columns ? __builtin_shufflevector(v[i], v[i], 1, 0, 3, 2, 5, 4, 7, 6) : v[1 - i];
            return 0.5f * (v[i] + partner);
        };
        for (int i : {0, 1}) {
            // The half plane was divided by the gain, so the levels are too before they are
            // compared. The 1 keeps a black pair from dividing by zero.
            const Float8 ratio = average(wanted, i) / (average(levels, i) / m_fGain + 1);
            const Float8 weight = marked[i] / 9 * m_fStrength;
            // With a level of 1000, a ratio of 0.9, all nine marked and a strength of 0.5, the
            // weight is 0.5 and the result 500 + 450 = 950. Both pixels of a pair share the ratio,
            // so their own difference is scaled, not wiped out.
            const Float8 pulled = (1 - weight) * levels[i] + levels[i] * ratio * weight;
            // Pixels with no mark around them get the loaded level back, not the computed one, and
            // so stay exact.
            StoreFloat8(rows[i] + x, marked[i] > 0 ? pulled : levels[i], end - x);
        }
    }
    return true;
}

// The mean of four pixels.
inline float Mean(const FPixelClassFlt32Mono& a, const FPixelClassFlt32Mono& b, const FPixelClassFlt32Mono& c,
                  const FPixelClassFlt32Mono& d, float gain) {
    return 0.25f * (a + b + c + d) / gain;
}

void AverageRows(const Plane& plane, float gain, const Plane& lines, int line) {
    const FPixelClassFlt32Mono* rows[kWidth];
    for (int i = 0; i < kWidth; ++i) rows[i] = plane.GetRowPtr(kWidth * line + i);
    FPixelClassFlt32Mono* to = lines.GetRowPtr(line);
    for (int x = 0; x < plane.GetCols(); ++x) to[x].v = Mean(rows[0][x], rows[1][x], rows[2][x], rows[3][x], gain);
}

void AverageColumns(const Plane& plane, float gain, const Plane& lines, int y) {
    const FPixelClassFlt32Mono* from = plane.GetRowPtr(y);
    FPixelClassFlt32Mono* to = lines.GetRowPtr(y);
    for (int x = 0; x < lines.GetCols(); ++x)
        to[x].v = Mean(from[4 * x], from[4 * x + 1], from[4 * x + 2], from[4 * x + 3], gain);
}

void Halve(const Plane& plane, float gain, const Plane& half, int y) {
    const FPixelClassFlt32Mono *upper = plane.GetRowPtr(2 * y), *lower = plane.GetRowPtr(2 * y + 1);
    FPixelClassFlt32Mono* to = half.GetRowPtr(y);
    for (int x = 0; x < half.GetCols(); ++x)
        to[x].v = Mean(upper[2 * x], lower[2 * x], upper[2 * x + 1], lower[2 * x + 1], gain);
}

// Fills both views of the plane.
void Reduce(const Plane& plane, float gain, const PatternView& rowView, const PatternView& columnView,
            Scratch& scratch) {
    const int cols = plane.GetCols(), rows = plane.GetRows();
    // Stays carved until the caller's scratch ends, although only the turned copy is used later.
    const Plane columns = PatternView::Carve<FPixelClassFlt32Mono>(scratch, cols / kWidth, rows);
    // Rounded up for the rows left over. Of 4003 rows the last group has three: they give three
    // rows of column averages and one half row, but no row average, which takes four.
    ForRowBands(static_cast<uint32_t>(rows + kWidth - 1) / kWidth, NumSysCores(), [&](int first, int last) {
        for (int line = first; line <= last; ++line) {
            const int top = kWidth * line, end = std::min(top + kWidth, rows);
            for (int y = top; y < end; ++y) AverageColumns(plane, gain, columns, y);
            for (int y = top; y + 1 < end; y += 2) Halve(plane, gain, rowView.half, y / 2);
            if (end - top == kWidth) AverageRows(plane, gain, rowView.levels, line);
        }
    });
    // Turning reads across all bands, so it has to wait until they are done.
    Turn(columns, columnView.levels);
    Turn(rowView.half, columnView.half);
}

// The marks of lines, drawn out to the pixels of a row. False when it has none.
struct RowMarks {
    const Mask& lines;

    bool operator()(int y, uint8_t* row) const {
        const Neighbours at(y, lines.GetRows());
        // A pixel needs both lines marked, so one line without marks settles the whole row.
        if (!HasMarks(lines, at.before) || !HasMarks(lines, at.after)) return false;
        const FPixelClass8Mono *before = lines.GetRowPtr(at.before), *after = lines.GetRowPtr(at.after);
        for (int x = 0, cols = lines.GetCols(); x < cols; ++x) row[x] = before[x].v & after[x].v;
        return true;
    }
};
struct ColumnMarks {
    const Mask& lines;  // as the plane lies
    int cols;

    bool operator()(int y, uint8_t* row) const {
        if (!HasMarks(lines, y)) return false;
        const FPixelClass8Mono* marks = lines.GetRowPtr(y);
        const int last = lines.GetCols() - 1;
        for (int line = 0; line <= last; ++line, row += kWidth) {
            row[0] = row[1] = marks[line].v & marks[std::max(line - 1, 0)].v;
            row[2] = row[3] = marks[line].v & marks[std::min(line + 1, last)].v;
        }
        // The columns beyond the last whole line have no average of their own and take its mark.
        std::fill_n(row, cols % kWidth, marks[last].v);
        return true;
    }
};

}  // namespace

void BPatternCorrection(Plane& plane, float strength, float gain, MEM_INFO& memory) {
    const int cols = plane.GetCols(), rows = plane.GetRows();
    const uint64_t pixels = static_cast<uint64_t>(cols) * static_cast<uint64_t>(rows);
    // Tested before the plane is touched: 6000 x 4000 pixels ask for 192,004,096 bytes. The least
    // side of 8 also leaves the last pass at least two blocks.
    if (std::min(cols, rows) < 2 * kWidth || memory.m_ullFree < 8 * pixels + 4096) return;
    Scratch scratch(memory);
    const PatternView rowView(scratch, cols, rows), columnView(scratch, rows, cols);
    Reduce(plane, gain, rowView, columnView, scratch);
    // Both look at the plane as it came, before the first pass changes it.
    FindStructure(rowView);
    FindStructure(columnView);

    // First the lines across, which columns show, then the upright ones in what that leaves.
    FindPattern(columnView, rowView, Search::Columns);
    const Mask columnFlags = PatternView::Carve<FPixelClass8Mono>(scratch, cols / kWidth, rows);
    // Turned back, so that ColumnMarks finds the marks of a plane row side by side.
    Turn(columnView.flags, columnFlags);
    ForRowBands(static_cast<uint32_t>(rows + kWidth - 1) / kWidth, NumSysCores(), [&](int first, int last) {
        // One for each band, since its buffers are written by every call.
        Puller puller(plane, rowView.half, strength, gain);
        for (int line = first; line <= last; ++line) {
            bool changed = false;
            for (int block = 2 * line; block < std::min(2 * line + 2, rows / 2); ++block)
                changed |= puller.Pull(block, 0, Search::Columns, ColumnMarks{columnFlags, cols});
            // The next search reads these averages and would otherwise see the lines just removed.
            // Rows left over have no average to renew.
            if (changed && line < rowView.levels.GetRows()) AverageRows(plane, gain, rowView.levels, line);
        }
    });

    FindPattern(rowView, columnView, Search::Rows);
    // The first and last block stay, as do two columns on either side: of 8 rows, blocks 1 and 2
    // are done, which are rows 2 to 5.
    ForRowBands(static_cast<uint32_t>(rows / 2 - 2), NumSysCores(), [&](int first, int last) {
        Puller puller(plane, rowView.half, strength, gain);
        for (int block = first + 1; block <= last + 1; ++block)
            puller.Pull(block, 2, Search::Rows, RowMarks{rowView.flags});
    });
}
