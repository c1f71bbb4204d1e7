/*
 * Takes a plane of samples apart into ever smaller halves and blends them back with chosen
 * weights. PyramidFilter goes down with Downscale2x2, noting a mean for each level, then up with
 * SmoothDoubleBlend, which smooths and doubles the coarser plane and mixes it into the next finer
 * one. On the way up the level planes are overwritten with the results. RetinexPlanes provides
 * their memory. ThreadedPyramidFilter runs the same filter on four quarters at once, each with its
 * own share of memory.
 */
#include "Library/lib_PixelProc2/Src/Retinex/PyramidFilter.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// Sharp edges may overshoot what a sample holds.
int16_t ToSample(int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

double MeanOf(const RetinexPlane& plane) {
    std::atomic<int64_t> sum = 0;
    ForRowBands(static_cast<uint32_t>(plane.GetRows()), NumSysCores(), [&](int firstRow, int lastRow) {
        // Each band sums for itself and touches the shared sum once, which keeps the threads out
        // of each other's way.
        int64_t own = 0;
        for (int y = firstRow; y <= lastRow; ++y) {
            const FPixelClass16SMono* row = plane.GetRowPtr(y);
            for (int x = 0; x < plane.GetCols(); ++x) own += row[x].v;
        }
        sum += own;
    });
    return static_cast<double>(sum) / (static_cast<double>(plane.GetCols()) * plane.GetRows());
}

// Means of 2 x 2 samples, cut off downwards. Of an odd last row or column the samples count twice or with their
// neighbours.
void Downscale2x2(const RetinexPlane& in, const RetinexPlane& out) {
    const int pairs = in.GetCols() / 2, lastRow = in.GetRows() - 1;
    ForRowBands(static_cast<uint32_t>(out.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const FPixelClass16SMono *a = in.GetRowPtr(std::min(2 * y, lastRow)),
                                     *b = in.GetRowPtr(std::min(2 * y + 1, lastRow));
            FPixelClass16SMono* target = out.GetRowPtr(y);
            auto mean = [&](int x) { return static_cast<int16_t>((a[x] + a[x + 1] + b[x] + b[x + 1]) >> 2); };
            for (int x = 0; x < pairs; ++x) target[x] = mean(2 * x);
            // With 5 columns, pairs is 2 and the third mean takes columns 3 and 4. The input needs
            // at least two columns, or the index would be -1.
            if (pairs < out.GetCols()) target[pairs] = mean(2 * pairs - 1);
        }
    });
}

// 1 2 1 in both directions.
void Smooth(const RetinexPlane& in, const RetinexPlane& out) {
    const int cols = in.GetCols(), lastRow = in.GetRows() - 1;
    ForRowBands(static_cast<uint32_t>(in.GetRows()), NumSysCores(), [&](int first, int last) {
        std::vector<int> rows[3];
        auto smoothRow = [&](int y, std::vector<int>& target) {
            const FPixelClass16SMono* row = in.GetRowPtr(std::clamp(y, 0, lastRow));
            target.resize(static_cast<size_t>(cols));
            int* to = target.data();
            for (int x = 1; x < cols - 1; ++x) to[x] = (row[x - 1] + 2 * row[x] + row[x + 1]) >> 2;
            // The edge sample stands in for its missing neighbour, hence the weight 3. With a
            // single column both ends are that column.
            to[0] = (3 * row[0] + row[std::min(1, cols - 1)]) >> 2;
            to[cols - 1] = (row[std::max(cols - 2, 0)] + 3 * row[cols - 1]) >> 2;
        };
        // Each band keeps three smoothed rows of its own and starts with the row before it, so the
        // result does not depend on how the rows are split.
        smoothRow(first - 1, rows[0]);
        smoothRow(first, rows[1]);
        for (int y = first; y <= last; ++y) {
            smoothRow(y + 1, rows[2]);
            FPixelClass16SMono* target = out.GetRowPtr(y);
            const int *above = rows[0].data(), *here = rows[1].data(), *below = rows[2].data();
            for (int x = 0; x < cols; ++x) target[x] = static_cast<int16_t>((above[x] + 2 * here[x] + below[x]) >> 2);
            // Here becomes above, below becomes here, and the oldest buffer is filled next.
            std::rotate(rows, rows + 1, rows + 3);
        }
    });
}

// Smooths the half-size plane, enlarges it and adds it to the full one.
void SmoothDoubleBlend(const RetinexPlane& half, const RetinexPlane& full, const RetinexPlane& out, double halfWeight,
                       double fullWeight, MEM_INFO& memory) {
    RetinexPlanes planes(memory);
    const RetinexPlane smooth = planes.Make(half.GetCols(), half.GetRows());
    Smooth(half, smooth);

    // Between a sample and the next one: at a quarter of the way to the one before, and to the one after.
    auto early = [](int before2, int before, int here, int after) {
        // The weights 25, 9, -1 and -1 sum to 32, so an even plane keeps its value.
        return (25 * here + 9 * before - before2 - after) >> 5;
    };
    auto late = [](int before, int here, int after, int after2) {
        return (25 * here + 9 * after - before - after2) >> 5;
    };
    // In 256ths: 0.9 becomes 230 and 0.1 becomes 26. The shift by 8 below takes the factor out
    // again.
    const auto fullShare = static_cast<int>(std::lround(256 * fullWeight)),
               halfShare = static_cast<int>(std::lround(256 * halfWeight));
    const int cols = full.GetCols(), halfCols = half.GetCols(), lastHalf = half.GetRows() - 1;
    ForRowBands(static_cast<uint32_t>(full.GetRows()), NumSysCores(), [&](int first, int last) {
        constexpr int kPad = 2;
        // Two samples of padding at each end let the formulas reach past the edge. `wide` holds an
        // even number of samples; a plane of odd width leaves the last one unused.
        std::vector<int> padded(static_cast<size_t>(halfCols + 2 * kPad)), wide(static_cast<size_t>(2 * halfCols));
        int* row = padded.data() + kPad;
        for (int y = first; y <= last; ++y) {
            const FPixelClass16SMono* s[5];
            // s[2] is the half-size row that covers y. Even rows lean towards s[1], odd ones
            // towards s[3].
            for (int i = 0; i < 5; ++i) s[i] = smooth.GetRowPtr(std::clamp(y / 2 + i - 2, 0, lastHalf));
            if (y % 2 == 0)
                for (int x = 0; x < halfCols; ++x) row[x] = early(s[0][x], s[1][x], s[2][x], s[3][x]);
            else
                for (int x = 0; x < halfCols; ++x) row[x] = late(s[1][x], s[2][x], s[3][x], s[4][x]);
            std::fill_n(row - kPad, kPad, row[0]);
            std::fill_n(row + halfCols, kPad, row[halfCols - 1]);
            for (int x = 0; x < halfCols; ++x) {
                wide[2 * x] = early(row[x - 2], row[x - 1], row[x], row[x + 1]);
                wide[2 * x + 1] = late(row[x - 1], row[x], row[x + 1], row[x + 2]);
            }
            const FPixelClass16SMono* from = full.GetRowPtr(y);
            FPixelClass16SMono* to = out.GetRowPtr(y);
            const int* enlarged = wide.data();
            // From `full` only the sample at the same place is read, so `out` may be the same
            // plane.
            for (int x = 0; x < cols; ++x) to[x] = ToSample((from[x] * fullShare + enlarged[x] * halfShare) >> 8);
        }
    });
}

}  // namespace

RetinexPlane RetinexPlanes::Make(int cols, int rows) {
    const uint64_t count = static_cast<uint64_t>(cols) * static_cast<uint64_t>(rows);
    constexpr uint64_t kAlignment = 64;
    // CarveMap is asked only when the plane fits with room to spare for alignment. Otherwise the
    // heap serves, and the plane is valid as long as this object keeps it. That memory starts with
    // no defined content, so the caller must write each sample before reading it.
    if (m_Scratch.GetFree() >= count * sizeof(FPixelClass16SMono) + kAlignment)
        return m_Scratch.CarveMap<FPixelClass16SMono>(cols, rows, "");
    m_apOwn.push_back(std::make_unique_for_overwrite<FPixelClass16SMono[]>(count));
    return {m_apOwn.back().get(), cols, rows};
}

int ImageMean(const RetinexPlane& plane) { return static_cast<int>(MeanOf(plane)); }

int ImageMean(const RetinexPlane& plane, int& minimum, int& maximum) {
    minimum = 2000000000, maximum = -minimum;
    for (int y = 0; y < plane.GetRows(); ++y)
        for (int x = 0; x < plane.GetCols(); ++x) {
            minimum = std::min<int>(minimum, *plane.PixelAt(x, y));
            maximum = std::max<int>(maximum, *plane.PixelAt(x, y));
        }
    return ImageMean(plane);
}

PlaneRange PyramidFilter(const RetinexPlane& in, const RetinexPlane& out, MEM_INFO& memory) {
    // Downscale2x2 needs two columns. `out` is left unwritten in this case.
    if (in.GetCols() < 2 || in.GetRows() < 2) return {};
    const int initialMean = ImageMean(in);
    FDebugPrintf("In PyramidFilter, fInitialMean = %d\n", initialMean);

    // Halve the plane until little is left. Below 33 samples a mean says little; that of a finer level holds.
    struct Level {
        RetinexPlane plane;
        double mean;
    };
    RetinexPlanes planes(memory);
    std::vector<Level> levels;
    PlaneRange range;
    bool rangeFound = false;
    RetinexPlane finer = in;
    for (bool more = true; more;) {
        // Looks at the plane before it is halved, so a side of 2 is halved once more and then the
        // loop ends: 5 x 5 gives 3 x 3, 2 x 2 and 1 x 1.
        more = finer.GetRows() >= 3 && finer.GetCols() >= 3;
        const RetinexPlane plane = planes.Make((finer.GetCols() + 1) / 2, (finer.GetRows() + 1) / 2);
        Downscale2x2(finer, plane);
        const int side = std::max(plane.GetCols(), plane.GetRows());
        // The first level with both sides up to 200 gives the range, as the exchange is reached
        // only then. From 1000 x 600 that is 125 x 75.
        if (side <= 200 && !std::exchange(rangeFound, true))
            range.m_iMean = ImageMean(plane, range.m_iMinimum, range.m_iMaximum);
        levels.push_back({plane, side <= 32 && !levels.empty() ? levels.back().mean : MeanOf(plane)});
        finer = plane;
    }

    // Blend them again, each brought to the same mean. What is black all over stays so.
    auto gainOf = [&](const Level& level) { return level.mean == 0 ? 0 : initialMean / level.mean; };
    const RetinexPlane& coarsest = levels.back().plane;
    for (int y = 0; y < coarsest.GetRows(); ++y)
        for (int x = 0; x < coarsest.GetCols(); ++x) {
            FPixelClass16SMono& value = *coarsest.PixelAt(x, y);
            value = ToSample(CutHalfUp(value * gainOf(levels.back())));
        }
    // The share of the finer plane: 0.9 at the coarsest step, then 0.585, 0.380 and so on, so the
    // coarse levels weigh more towards full size.
    double detail = 0.9;
    for (size_t i = levels.size() - 1; i > 0; --i, detail *= 0.65) {
        const Level& target = levels[i - 1];
        // The coarser plane was brought to the mean before; only the finer one still needs its
        // gain.
        SmoothDoubleBlend(levels[i].plane, target.plane, target.plane, 1 - detail, detail * gainOf(target), memory);
    }
    // `in` has the wanted mean already and gets no gain.
    SmoothDoubleBlend(levels[0].plane, in, out, 1 - detail, detail, memory);
    return range;
}

PlaneRange ThreadedPyramidFilter(const RetinexPlane& in, const RetinexPlane& out, const MEM_INFO& memory) {
    const int cols = in.GetCols(), rows = in.GetRows(), middleX = cols / 2, middleY = rows / 2;
    // The right and lower quarters take the extra column or row of an odd size.
    const FRect quarters[] = {{0, 0, middleX, middleY},
                              {middleX, 0, cols, middleY},
                              {0, middleY, middleX, rows},
                              {middleX, middleY, cols, rows}};
    PlaneRange ranges[4];
    ForRowBands(4, 4, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            // Equal slices that do not overlap, so the four filters need no lock. When a slice is
            // used up, RetinexPlanes turns to the heap.
            const uint64_t size = memory.m_ullFree / 4;
            MEM_INFO own(memory.m_pStart + static_cast<uint64_t>(i) * size, size);
            ranges[i] = PyramidFilter(PartOf(in, quarters[i]), PartOf(out, quarters[i]), own);
        }
    });
    PlaneRange all = ranges[0];
    for (const PlaneRange& range : {ranges[1], ranges[2], ranges[3]}) {
        all.m_iMinimum = std::min(all.m_iMinimum, range.m_iMinimum);
        all.m_iMaximum = std::max(all.m_iMaximum, range.m_iMaximum);
        all.m_iMean += range.m_iMean;
    }
    // Each quarter counts alike, even if their sizes differ by a row or column.
    all.m_iMean /= 4;
    return all;
}
