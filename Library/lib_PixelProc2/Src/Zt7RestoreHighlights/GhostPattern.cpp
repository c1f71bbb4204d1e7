/*
 * Evens out the blue samples where many highlight pixels are marked kManyGhosts. Densities first
 * turns the ghost map into a smooth weight for each pixel and rewrites the map on the way. EvenOut
 * then writes corrected samples into a copy of the blue plane, and KeepEdges blends that copy
 * back, less where the level steps. The second step reads rows of the copy beyond its own strip,
 * so the first must be finished for the whole picture. The variant for low resolution has no
 * samples to mend and does the rewriting alone.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostPattern.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostMap.h"

using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

constexpr int kCols = kHighlightPixelCols, kRows = kHighlightPixelRows;

// How many highlight pixels with many ghosts are in each of four windows of 3 x 3 around a block of 16 x 4 pixels. The
// windows overlap, so that between them the density changes smoothly.
struct Density {
    // Each is a count from 0 to 9.
    int topLeft = 0, topRight = 0, bottomLeft = 0, bottomRight = 0;
    bool IsZero() const { return (topLeft | topRight | bottomLeft | bottomRight) == 0; }
};

// Pixels near the edge count with the last block that has all its windows.
int BlockStart(int at, int step, int size) { return std::max(std::min(at / step * step, size - 2 * step), 2 * step); }

// Left of or above the first block there is nothing to blend, and the nearer count holds. With
// counts of 9 and 5, a pixel 4 columns into the block, on its first row, gets (0.75 * 9 + 0.25 *
// 5) / 9 = 0.89. Beyond the last block a weight passes 1 and the other turns negative, so the
// result can leave the range 0 to 1; callers must limit it.
float At(const Density& d, int x, int y, int blockX, int blockY) {
    float top = static_cast<float>(d.topLeft), bottom = static_cast<float>(d.bottomLeft);
    if (x >= blockX) {
        const float right = static_cast<float>(x - blockX) * 0.0625f;
        const float left = static_cast<float>(blockX + kCols - x) * 0.0625f;
        top = left * top + right * static_cast<float>(d.topRight);
        bottom = left * bottom + right * static_cast<float>(d.bottomRight);
    }
    if (y < blockY) return top / 9;
    return (top * static_cast<float>(blockY + kRows - y) * 0.25f + bottom * static_cast<float>(y - blockY) * 0.25f) / 9;
}

// 253 has the bits of kGhost and kSomeGhosts but not that of kManyGhosts, so a rewritten cell no
// longer counts towards a density. Rewriting it again changes nothing.
void Rewrite(FPixelClass8Mono& cell) { cell = cell & kSomeGhosts ? 253 : 0; }

// The densities of all blocks of all rows. The map is rewritten on the way, and what comes later sees that.
class Densities {
public:
    Densities(Map& map)
        : m_iCols(map.GetCols()),
          m_iRows(map.GetRows()),
          m_iBlocks((m_iCols + kCols - 1) / kCols),
          m_aDensities(static_cast<size_t>(m_iBlocks) * static_cast<size_t>(m_iRows)) {
        // The outermost rows keep a density of 0. The order of the loops is part of the result,
        // since rewritten cells lower the counts of later blocks, so this cannot be split among
        // threads.
        for (int y = 1; y < m_iRows - 1; ++y) {
            // Nothing has changed since the row before.
            const bool same = y % kRows > 1 && y > 1;
            // Row 4 counts and rewrites highlight pixels, row 5 must therefore count anew, and
            // rows 6 and 7 copy row 5.
            for (int i = 0; i < m_iBlocks; ++i) {
                Density& density = At(i, y);
                if (same) {
                    density = At(i, y - 1);
                } else if (i > 0 && BlockX(i) == BlockX(i - 1)) {
                    // Near the left and right edges several blocks share one start and so the same
                    // windows.
                    density = At(i - 1, y);
                } else {
                    density = Count(map, BlockX(i), BlockY(y));
                    const int x = std::max(i * kCols, 1);
                    // Get already sees this block's counts, because `density` refers to the stored
                    // entry.
                    if (density.topLeft > 0 && Get(x, y) > 0) Rewrite(*map.PixelAt(x, y));
                }
            }
        }
    }
    // The `::` is needed: the member At hides the free function of that name.
    float Get(int x, int y) const { return ::At(At(x / kCols, y), x, y, BlockX(x / kCols), BlockY(y)); }
    // Tells about the whole block, so one question is enough for eight pixels that start at a
    // multiple of 8.
    bool IsZero(int x, int y) const { return At(x / kCols, y).IsZero(); }
    // If this holds, no cell was rewritten either, because that takes a count above 0.
    bool IsZero() const {
        return std::all_of(m_aDensities.begin(), m_aDensities.end(), [](const Density& d) { return d.IsZero(); });
    }

private:
    static Density Count(const Map& map, int x, int y) {
        return {CountAround(map, x, y, 1, kManyGhosts), CountAround(map, x + kCols, y, 1, kManyGhosts),
                CountAround(map, x, y + kRows, 1, kManyGhosts), CountAround(map, x + kCols, y + kRows, 1, kManyGhosts)};
    }
    int BlockX(int i) const { return BlockStart(i * kCols, kCols, m_iCols); }
    int BlockY(int y) const { return BlockStart(y, kRows, m_iRows); }
    const Density& At(int i, int y) const {
        return m_aDensities[static_cast<size_t>(y) * static_cast<size_t>(m_iBlocks) + i];
    }
    Density& At(int i, int y) { return const_cast<Density&>(std::as_const(*this).At(i, y)); }

    // The constructor computes each of these from the ones before it, so their order must stay.
    int m_iCols, m_iRows, m_iBlocks;
    std::vector<Density> m_aDensities;
};

// Two blue samples of a chroma pixel, side by side.
struct BluePair {
    using Sample = float;
    static constexpr FPixmap::Type Type() { return FPixmap::None; }
    // Two floats without a gap, so that a row of the blue plane can be read as half as many pairs.
    float left, right;
};
using BluePairs = FPixmapTemplate<BluePair>;

// The nine pixels around eight neighbouring ones.
struct Window {
    Float8 v[9];
    // Reads from one float before each pointer to eight after it, so rows need that much padding.
    Window(const float* above, const float* row, const float* below) {
        for (int i = 0; i < 3; ++i) {
            v[i] = LoadFloat8(above + i - 1);
            v[3 + i] = LoadFloat8(row + i - 1);
            v[6 + i] = LoadFloat8(below + i - 1);
        }
    }
    Float8 Centre() const { return v[4]; }
    Float8 Neighbours() const { return v[0] + v[1] + v[2] + v[3] + v[5] + v[6] + v[7] + v[8]; }

    // What stands out, against the pixel itself.
    Float8 Contrast() const { return (Centre() - 0.125f * Neighbours()) / (Centre() + 0.000001f); }

    // Without the two largest and the two smallest.
    Float8 TrimmedSum() const {
        // `second` and `last` must be updated before `high` and `low`, whose old values they may
        // inherit. Five values remain but the factor is a third, so nine equal values v give 5/3
        // v. That cancels out in EvenOut, which uses the ratio of two such sums; it is no mean by
        // itself.
        Float8 sum = v[0], high = v[0], second = AllFloat8(-INFINITY), low = v[0], last = AllFloat8(INFINITY);
        for (int i = 1; i < 9; ++i) {
            sum += v[i];
            second = Max8(second, Min8(high, v[i]));
            high = Max8(high, v[i]);
            last = Min8(last, Max8(low, v[i]));
            low = Min8(low, v[i]);
        }
        return (sum - (high + second) - (low + last)) * 0.33333334f;
    }

    // Of the rows' smallest the largest, of their medians the median, and of their largest the smallest: one of these
    // three is the median of all, the one between the others.
    Float8 Median() const {
        auto median = [](Float8 a, Float8 b, Float8 c) { return Max8(Min8(a, b), Min8(Max8(a, b), c)); };
        Float8 low[3], middle[3], high[3];
        for (int i = 0; i < 3; ++i) {
            const Float8 a = v[3 * i], b = v[3 * i + 1], c = v[3 * i + 2];
            low[i] = Min8(Min8(a, b), c), middle[i] = median(a, b, c), high[i] = Max8(Max8(a, b), c);
        }
        // For the rows 1 2 9, 3 4 5 and 6 7 8 the three are 6, 4 and 5, and the result is 5.
        return median(Max8(Max8(low[0], low[1]), low[2]), median(middle[0], middle[1], middle[2]),
                      Min8(Min8(high[0], high[1]), high[2]));
    }
};

// How smooth a place is: 1 where its contrasts, squared and added up, are 0, and 0 from 3 on.
class Smoothness {
public:
    Smoothness() {
        for (int i = 0; i < kSize; ++i) {
            const float t = static_cast<float>(i) / (kSize - 1) * 3;
            m_afTable[i] = static_cast<float>(1 + std::tanh(-2.0 * t));
        }
    }
    Float8 operator()(Float8 contrasts) const {
        // Sums of squares are never negative, so only the upper end needs a limit. A sum of 1
        // lands near entry 341 and gives about 0.04.
        const Float8 index = contrasts * (kSize - 1) * 0.33333334f + 0.5f;
        return Gather8(m_afTable, ToInt8(Min8(index, AllFloat8(kSize - 1))), Int8{} - 1);
    }

private:
    static constexpr int kSize = 1024;
    float m_afTable[kSize];
};

// Writes rows of `mended`, a copy of the blue plane.
void EvenOut(const FullSamples& samples, const BluePairs& blue, const Densities& densities, int first, int last,
             const BluePairs& mended) {
    constexpr float kStrength = 0.75f;
    static const Smoothness smoothness;
    const int cols = samples.chroma.GetCols();
    const PaddedPlanes chroma(samples.chroma, first, last, 1, 1), planes(blue, 2 * first, 2 * last + 1, 1, 2);
    for (int y = first; y <= last; ++y) {
        // Whole rows are copied first: a sample that is not mended must equal its original, which
        // is how KeepEdges tells them apart.
        std::copy_n(blue.GetRowPtr(2 * y), cols, mended.GetRowPtr(2 * y));
        std::copy_n(blue.GetRowPtr(2 * y + 1), cols, mended.GetRowPtr(2 * y + 1));
        for (int x = 0; x < cols; x += 8) {
            if (densities.IsZero(x, y)) continue;
            // Lanes beyond the picture and in its first and last column stay 0, and those are not
            // written below.
            float density[8] = {};
            for (int i = 0; i < 8; ++i)
                if (x + i > 0 && x + i < cols - 1) density[i] = std::max(densities.Get(x + i, y), 0.0f);
            // Samples of the same phase are one pair or two rows apart, so each window holds
            // samples of one phase only. Phase 0 is the upper left one, the reference that is
            // never changed.
            auto phase = [&](int k) {
                const int row = 2 * y + k / 2;
                return Window(planes.Row(k % 2, row - 2) + x, planes.Row(k % 2, row) + x,
                              planes.Row(k % 2, row + 2) + x);
            };
            const Window phases[4] = {phase(0), phase(1), phase(2), phase(3)};
            // Seven contrasts are added up, four of blue and three of chroma, so an edge in any of
            // them reduces the correction.
            Float8 contrasts = {};
            for (const Window& window : phases) contrasts += window.Contrast() * window.Contrast();
            for (int c = 0; c < 3; ++c) {
                const Float8 contrast =
                    Window(chroma.Row(c, y - 1) + x, chroma.Row(c, y) + x, chroma.Row(c, y + 1) + x).Contrast();
                contrasts += contrast * contrast;
            }
            const Float8 smooth = smoothness(contrasts), level = phases[0].TrimmedSum();
            // Even at density 1 a quarter of the old value remains; the limit is for densities
            // extrapolated above 1.
            const Float8 weight = Min8(LoadFloat8(density) * kStrength, AllFloat8(1));
            for (int k = 1; k < 4; ++k) {
                // Scales the sample by the ratio of the levels, which keeps its own detail. If the
                // sums are 150 for the reference and 120 here, 84 becomes 105; in a smooth place
                // with weight 0.75 the result is 99.75. The small addend prevents a division by
                // zero.
                const Float8 own = phases[k].Centre(), even = level * own / (phases[k].TrimmedSum() + 0.00001f);
                const Float8 mixed = (own * (1 - smooth) + even * smooth) * weight + own * (1 - weight);
                BluePair* to = mended.PixelAt(x, 2 * y + k / 2);
                for (int i = 0; i < 8; ++i)
                    if (density[i] > 0) (k % 2 ? to[i].right : to[i].left) = mixed[i];
            }
        }
    }
}

// Takes what was mended over into the blue plane, but not where there are edges.
void KeepEdges(const BluePairs& blue, const Densities& densities, int first, int last, const BluePairs& mended) {
    const int cols = blue.GetCols(), rows = blue.GetRows() / 2;
    // The mean of each pixel's blue samples, and the median of those around it; 0 in the outermost rows and columns.
    const int line = cols + 16;
    auto plane = [&](int margin) {
        return std::vector<float>(static_cast<size_t>(line * (last - first + 1 + 2 * margin)));
    };
    // The medians of one more row on each side are needed, and for these the means of two. What is
    // not filled in stays 0.
    std::vector<float> means = plane(2), medians = plane(1);
    auto mean = [&](int y) { return means.data() + line * (y - first + 2) + 1; };
    auto median = [&](int y) { return medians.data() + line * (y - first + 1) + 1; };
    for (int y = std::max(first - 2, 0); y <= std::min(last + 2, rows - 1); ++y) {
        const BluePair *upper = mended.GetRowPtr(2 * y), *lower = mended.GetRowPtr(2 * y + 1);
        for (int x = 0; x < cols; ++x)
            mean(y)[x] = 0.25f * (upper[x].left + upper[x].right + lower[x].left + lower[x].right);
    }
    for (int y = std::max(first - 1, 1); y <= std::min(last + 1, rows - 2); ++y) {
        for (int x = 0; x < cols; x += 8)
            StoreFloat8(median(y) + x, Window(mean(y - 1) + x, mean(y) + x, mean(y + 1) + x).Median());
        // At both ends the windows took in the zeros outside the picture, so these medians mean
        // nothing. The fill also clears what the last group of eight stored beyond the row.
        median(y)[0] = 0;
        std::fill(median(y) + cols - 1, median(y) + cols + 8, 0.0f);
    }

    for (int y = first; y <= last; ++y)
        for (int x = 0; x < cols; x += 8) {
            if (densities.IsZero(x, y)) continue;
            const Window window(median(y - 1) + x, median(y) + x, median(y + 1) + x);
            const Float8 step = window.Centre() - 0.125f * window.Neighbours();
            // A step of 50 keeps a quarter of the old sample and takes three quarters of the
            // mended one; from 200 on the old one stays.
            const Float8 edge = Min8(Max8(step, -step), AllFloat8(200)) / 200;
            for (int i = 0; i < std::min(8, cols - x); ++i)
                for (int row = 2 * y; row < 2 * y + 2; ++row) {
                    BluePair& to = *blue.PixelAt(x + i, row);
                    const BluePair& from = *mended.PixelAt(x + i, row);
                    // Equal samples are skipped, so that what was not mended is not changed by
                    // rounding.
                    if (from.left != to.left) to.left = to.left * edge[i] + from.left * (1 - edge[i]);
                    if (from.right != to.right) to.right = to.right * edge[i] + from.right * (1 - edge[i]);
                }
        }
}

}  // namespace

void Zt7RemoveGhostPattern(const FullSamples& samples, Map& ghostMap, MEM_INFO& memory) {
    const int cols = ghostMap.GetCols(), rows = ghostMap.GetRows();
    // Must see the map as FillGhostMap left it, since the constructor overwrites the bits it
    // counts.
    const Densities densities(ghostMap);
    if (densities.IsZero()) return;

    Scratch scratch(memory);
    auto mended = scratch.CarveMap<BluePair>(cols, 2 * rows, "Zt7RemoveGhostPattern(): Insufficient memory supplied\n");
    // A view of the same memory, not a copy: what KeepEdges writes here lands in the caller's blue
    // plane.
    const BluePairs blue(samples.blue.GetBuffer(), cols, 2 * rows, samples.blue.GetBytesPerLine());
    // Strips are low, so that their planes stay in the cache.
    constexpr int kStrip = 16;
    auto forStrips = [&](auto&& work) {
        ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
            // Both ends of a band and of a strip are inclusive.
            for (int y = first; y <= last; y += kStrip) work(y, std::min(y + kStrip - 1, last));
        });
    };
    // EvenOut only reads the blue plane and KeepEdges only reads the copy, so strips may need rows
    // of their neighbours without seeing them half done.
    forStrips([&](int first, int last) { EvenOut(samples, blue, densities, first, last, mended); });
    forStrips([&](int first, int last) { KeepEdges(blue, densities, first, last, mended); });
}

// Here too a rewritten cell drops out of the counts that follow, so the result depends on going
// row by row from the top.
void Zt7RemoveGhostPatternLowRes(Map& map) {
    const int cols = map.GetCols(), rows = map.GetRows();
    for (int y = kRows; y < rows - 1; y += kRows)
        for (int x = kCols; x < cols - 1; x += kCols)
            if (CountAround(map, BlockStart(x, kCols, cols), BlockStart(y, kRows, rows), 1, kManyGhosts) > 0)
                Rewrite(*map.PixelAt(x, y));
}
