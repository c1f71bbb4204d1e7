/*
 * Searches a view of the picture for faint alternating lines and keeps detail of the picture out
 * of the result. FindStructure has to run on both views first, because FindPattern combines their
 * structure maps. FindPattern then goes through the view's maps in a fixed order: raw flags,
 * refined flags in the work map, and the cleaned and closed result back in the flags. Rows are
 * handled in bands, each with buffers of its own.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternView.h"

#include <cmath>
#include <cstring>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/Morphology.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternLines.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/RowRing.h"

using Plane = PatternView::Plane;
using Mask = PatternView::Mask;

constexpr float kDark = 200;  // below it noise hides the pattern

static std::span<uint8_t> RowOf(const Mask& map, int y) {
    return {reinterpret_cast<uint8_t*>(map.GetRowPtr(y)), static_cast<size_t>(map.GetCols())};
}
static std::span<uint8_t> ClearedRow(const Mask& map, int y) {
    std::ranges::fill(RowOf(map, y), uint8_t{0});
    return RowOf(map, y);
}

// The sums have a spare cell at either end, so column x of the half-size plane is at x + 1. Rows
// beyond the plane repeat its first or last one. The result is the object's own buffer and is
// overwritten by the next call.
const std::vector<float>& SmoothRow::Make(int first, std::initializer_list<float> weights) {
    const auto cols = static_cast<size_t>(m_Half.GetCols());
    std::ranges::fill(m_afSum, 0.0f);
    for (float weight : weights) {
        const FPixelClassFlt32Mono* from = m_Half.GetRowPtr(std::clamp(first++, 0, m_Half.GetRows() - 1));
        for (size_t x = 0; x < cols; ++x) m_afSum[x + 1] += weight * from[x];
    }
    // Repeating the end sums lets the loop below read a neighbour on both sides; the outermost
    // samples then equal the end sums.
    m_afSum[0] = m_afSum[1];
    m_afSum[cols + 1] = m_afSum[cols];
    for (size_t x = 0; x < cols; ++x) {
        // Each sum yields two samples, three quarters from itself and a quarter from the nearer
        // neighbour. Between sums of 10 and 20 this gives 12.5 and 17.5.
        m_afRow[2 * x] = 0.25f * m_afSum[x] + 0.75f * m_afSum[x + 1];
        m_afRow[2 * x + 1] = 0.75f * m_afSum[x + 1] + 0.25f * m_afSum[x + 2];
    }
    // With an odd length the half-size plane is one sample short, so the last one is repeated.
    if (m_afRow.size() > 2 * cols) m_afRow.back() = m_afRow[2 * cols - 1];
    return m_afRow;
}

void FindStructure(const PatternView& view) {
    const int cols = view.levels.GetCols();
    ForRowBands(static_cast<uint32_t>(view.levels.GetRows()), NumSysCores(), [&](int first, int last) {
        SmoothRow smoothRow(view.half, cols);
        std::vector<float> contrast(static_cast<size_t>(cols));
        for (int y = first; y <= last; ++y) {
            const FPixelClassFlt32Mono* levels = view.levels.GetRowPtr(y);
            const std::vector<float>& smooth = smoothRow.Make(2 * y - 1, {1 / 16.f, 7 / 16.f, 7 / 16.f, 1 / 16.f});
            // The contrast is relative to the smooth level. It must be filled anew for each line,
            // as the detection lowers it in place. Dark places get 0 and end up below the
            // threshold.
            for (size_t x = 0; x < smooth.size(); ++x)
                contrast[x] = levels[x] >= kDark ? std::fabs(levels[x] - smooth[x]) / (smooth[x] + 1) : 0;
            DetectSmallScaleContrast1D(ClearedRow(view.structure, y), contrast, smooth);
        }
    });
}

// By how much each place of a line is brighter than the two beside it.
static void MakeRelief(const Plane& levels, int y, float* relief) {
    const FPixelClassFlt32Mono* v = levels.GetRowPtr(y);
    const int last = levels.GetCols() - 1;
    // The ends lack a neighbour; a relief of 0 keeps them from being flagged.
    relief[0] = relief[last] = 0;
    // This is the value over the mean of its neighbours, less 1: 110 between two of 100 gives 220
    // / 201 - 1, about 0.09.
    for (int x = 1; x < last; ++x) relief[x] = 2 * v[x] / (v[x + 1] + v[x - 1] + 1) - 1;
}

// Flags places between brighter and darker ones, by more than `low` and less than `high`, where the two lines beside
// theirs look the same.
static void FlagAlternation(const PatternView& view, float low, float high) {
    const int rows = view.levels.GetRows(), cols = view.levels.GetCols();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        RowRing reliefs(1, cols);
        auto get = [&](int y) {
            return reliefs.Get(y, [&](PlanarRow& row, int at) { MakeRelief(view.levels, at, row.Plane(0)); }).Plane(0);
        };
        for (int y = first; y <= last; ++y) {
            uint8_t* flags = ClearedRow(view.flags, y).data();
            // These lines lack a neighbour on one side. They stay without flags, but had to be
            // cleared first.
            if (y == 0 || y == rows - 1) continue;
            const float *before = get(y - 1), *own = get(y), *after = get(y + 1);
            for (int x = 1; x < cols - 1; x += 8) {
                const Float8 relief = LoadFloat8(own + x), size = Abs8(relief);
                // The product is positive only if both have the same sign. Lines beside must pass
                // this test and places beside must fail it, so a relief of 0 beside a place counts
                // as a change.
                auto likeIt = [relief](const float* others) { return relief * LoadFloat8(others) > 0; };
                const Int8 flagged = (size > low) & (size < high) & likeIt(before + x) & likeIt(after + x) &
                                     ~likeIt(own + x - 1) & ~likeIt(own + x + 1);
                if (!Any8(flagged)) continue;
                // The last group may reach past the line, so only columns before the last are
                // written.
                for (int i = 0; i < std::min(8, cols - 1 - x); ++i)
                    flags[x + i] = flagged[i] != 0 && *view.levels.PixelAt(x + i, y) >= kDark;
            }
        }
    });
}

// Takes out flags that don't stand in a row of three.
static void DropShortRuns(const Mask& map) {
    ForRowBands(static_cast<uint32_t>(map.GetRows()), NumSysCores(), [&](int first, int last) {
        std::vector<uint8_t> f;
        for (int y = first; y <= last; ++y) {
            const std::span<uint8_t> flags = RowOf(map, y);
            f.assign(flags.begin(), flags.end());
            // A flag stays as the end, middle or start of three. The tests read the copy, since
            // flags already taken out would break up the rows that follow. The two outermost
            // places at either end are left as they are.
            for (size_t x = 2; x + 2 < f.size(); ++x)
                flags[x] = f[x] & ((f[x - 2] & f[x - 1]) | (f[x - 1] & f[x + 1]) | (f[x + 1] & f[x + 2]));
        }
    });
}

// Where either view shows structure in a line.
static void FindStructureOfLine(const PatternView& view, const PatternView& turned, int y,
                                std::span<uint8_t> structure) {
    const int lines = view.structure.GetRows();
    const uint8_t *own = RowOf(view.structure, y).data(), *before = RowOf(view.structure, std::max(y - 1, 0)).data(),
                  *after = RowOf(view.structure, std::min(y + 1, lines - 1)).data();
    // A mark counts only if a line next to it has one too, which ignores detail confined to one
    // line.
    for (size_t x = 0; x < structure.size(); ++x) structure[x] = own[x] & (before[x] | after[x]);
    auto fourRows = [&](int line) {
        uint32_t marks;
        // In the turned view the four rows of this line are four adjacent columns from kWidth * y
        // on, read here as one word.
        std::memcpy(&marks, turned.structure.PixelAt(PatternView::kWidth * y, line), sizeof marks);
        return marks;
    };
    for (int x = 0; x < static_cast<int>(structure.size()); ++x) {
        const Neighbours at(x, turned.structure.GetRows());
        structure[static_cast<size_t>(x)] |= (fourRows(at.before) & fourRows(at.after)) != 0;
    }
}

// Writes those flags to the work map that belong to the pattern and not to structure.
static void RefineFlags(const PatternView& view, const PatternView& turned, Search search) {
    const int lines = view.flags.GetRows();
    ForRowBands(static_cast<uint32_t>(lines), NumSysCores(), [&](int first, int last) {
        std::vector<uint8_t> structure(static_cast<size_t>(view.flags.GetCols()));
        for (int y = first; y <= last; ++y) {
            const std::span<uint8_t> refined = ClearedRow(view.work, y);
            // The work row is cleared before this, so nothing old remains where a line has no
            // flags.
            if (!HasMarks(view.flags, y)) continue;
            FindStructureOfLine(view, turned, y, structure);
            // Comparing columns takes two lines on either side, so the two outermost lines at each
            // edge stay empty in that search.
            if (search == Search::Rows)
                RefineBPattern(refined, RowOf(view.flags, y), structure, true);
            else if (y >= 2 && y < lines - 2)
                RefineBPatternMulti(refined,
                                    {RowOf(view.flags, y - 2), RowOf(view.flags, y - 1), RowOf(view.flags, y),
                                     RowOf(view.flags, y + 1), RowOf(view.flags, y + 2)},
                                    structure, true);
        }
    });
}

void FindPattern(const PatternView& view, const PatternView& turned, Search search) {
    if (search == Search::Columns) {
        FlagAlternation(view, 0.015f, 0.4f);
        DropShortRuns(view.flags);
    } else {
        FlagAlternation(view, 0.02f, 0.3f);
    }
    RefineFlags(view, turned, search);
    Mask refined = view.work, closed = view.flags;
    ImageClean(refined);
    // The flags still hold the raw result of the first step, which would otherwise survive along
    // that border.
    std::memset(closed.GetBuffer(), 0, closed.GetBytes());  // the border is not written
    ImageClose3x3Cross(refined, closed);
}
