/*
 * Builds the map at half size and enlarges it at the end. MakeRetinexMap halves the active area,
 * has MakeSmallPicture shrink the picture and clear it of noise and specks, computes the log gain
 * inside the area, repeats its edge outwards and calls EnlargeMap. Each step reads what an earlier
 * one wrote, so their order is fixed. Temporary pictures come from the caller's MEM_INFO, and the
 * row loops are split among threads.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/RetinexMap.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"

using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;
using Map = FPixmapTemplate<FPixelClass16SMono>;

void SimpleResize0p5(const Picture& source, const Picture& target, const float (&kernel)[4][4],
                     const FRect& rectangle) {
    if (rectangle.IsEmpty()) return;
    ForRowBands(static_cast<uint32_t>(rectangle.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = rectangle.GetTop() + first; y <= rectangle.GetTop() + last; ++y) {
            const float* rows[4];
            // Target row y lies on source rows 2 * y and 2 * y + 1; the kernel also takes one on
            // either side. Row 5 reads 9 to 12, so the rectangle cannot start at 0.
            for (int j = 0; j < 4; ++j) rows[j] = &source.GetRowPtr(2 * y - 1 + j)->r;
            FPixelClassFlt32RGB* out = target.GetRowPtr(y);
            for (int x = rectangle.GetLeft(); x < rectangle.GetRight(); ++x) {
                Float4 sum{};  // of a pixel's colours; the fourth lane means nothing
                // Each load takes one float beyond the pixel's three, for which the rectangle's
                // margin at the right leaves room.
                for (int j = 0; j < 4; ++j)
                    for (int i = 0; i < 4; ++i) sum += LoadFloat4(rows[j] + 3 * (2 * x - 1 + i)) * kernel[j][i];
                out[x] = FColorFloat32(sum[0], sum[1], sum[2]);
            }
        }
    });
}

void SimpleDespeckle(const Picture& source, const Picture& target, const FRect& area) {
    const int cols = source.GetCols(), rows = source.GetRows();
    // Counted in floats, so that i - 3 and i + 3 are the same channel of the pixels beside. One
    // pixel at either edge is left out, as it lacks neighbours.
    const int begin = 3 * std::max(area.GetLeft(), 1), end = 3 * std::min(area.GetRight(), cols - 1);
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            // Pixels outside the area keep this copy. Source and target must be different
            // pictures, because neighbouring rows are read while other threads write theirs.
            std::copy_n(source.GetRowPtr(y), cols, target.GetRowPtr(y));
            if (y < std::max(area.GetTop(), 1) || y >= std::min(area.GetBottom(), rows - 1)) continue;
            const float *a = &source.GetRowPtr(y - 1)->r, *b = &source.GetRowPtr(y)->r,
                        *c = &source.GetRowPtr(y + 1)->r;
            float* out = &target.GetRowPtr(y)->r;
            for (int i = begin; i < end; ++i) {
                const float low = std::min({a[i - 3], a[i], a[i + 3], b[i - 3], b[i + 3], c[i - 3], c[i], c[i + 3]});
                const float high = std::max({a[i - 3], a[i], a[i + 3], b[i - 3], b[i + 3], c[i - 3], c[i], c[i + 3]});
                // With neighbours from 100 to 200, 900 becomes 200, 50 becomes 100 and 150 stays.
                out[i] = std::max(low, std::min(high, b[i]));
            }
        }
    });
}

void EnlargeMap(const Map& half, const Map& map) {
    // New pixels lie a quarter of a pixel before an old one or behind it. These are the weights of the four around
    // them, times 128.
    static constexpr int kWeights[2][4] = {{-3, 29, 111, -9}, {-9, 111, 29, -3}};
    auto weigh = [](const auto& sampleAt, int behind) {
        int sum = 0;
        // The old sample is number 2 of five. Before it, numbers 0 to 3 count; behind it, numbers
        // 1 to 4. Either way number 2 gets the weight 111.
        for (int i = 0; i < 4; ++i) sum += sampleAt(i + behind) * kWeights[behind][i];
        return sum;
    };
    // Two passes with weights that sum to 128 leave a factor of 16384. The cast cuts towards zero,
    // whereas a shift would round negative sums down and change the bits.
    auto cut = [](int sum) { return static_cast<int16_t>(static_cast<int>(static_cast<float>(sum) / (128 * 128))); };
    ForRowBands(static_cast<uint32_t>(map.GetRows()), NumSysCores(), [&](int first, int last) {
        const int cols = half.GetCols(), lastRow = half.GetRows() - 1;
        std::vector<int> sums(static_cast<size_t>(cols) + 4);  // of each column; either end stands there three times
        for (int row = first; row <= last; ++row) {
            // A half map of 5 rows yields rows 0 to 9; a row 10 repeats row 9.
            const int y = std::min(row, 2 * lastRow + 1);
            const FPixelClass16SMono* from[5];
            for (int i = 0; i < 5; ++i) from[i] = half.GetRowPtr(std::clamp(y / 2 - 2 + i, 0, lastRow));
            for (int x = 0; x < cols; ++x) sums[x + 2] = weigh([&](int i) { return from[i][x]; }, y % 2);
            sums[0] = sums[1] = sums[2];
            sums[cols + 2] = sums[cols + 3] = sums[cols + 1];

            FPixelClass16SMono* to = map.GetRowPtr(row);
            // Moves along with x, so at[2] is the sum of column x, and at[0] to at[4] reach two
            // columns to either side. The padding makes that valid at both ends.
            const int* at = sums.data();
            for (int x = 0; x < cols; ++x, ++at) {
                auto sampleAt = [at](int i) { return at[i]; };
                const int16_t before = cut(weigh(sampleAt, 0)), behind = cut(weigh(sampleAt, 1));
                to[2 * x] = before, to[2 * x + 1] = behind;
            }
            std::fill(to + 2 * cols, to + map.GetCols(), to[2 * cols - 1]);
        }
    });
}

namespace {

constexpr char kNoMemory[] = "MakeRetinexMap(): No memory\n";

// What of half the area lies in a picture of half the size.
FRect HalfOf(const FRect& area, int cols, int rows) {
    return {std::max(area.GetLeft() / 2, 0), std::max(area.GetTop() / 2, 0), std::min(area.GetRight() / 2, cols),
            std::min(area.GetBottom() / 2, rows)};
}

// A picture of half the size with little noise; a composed one has little already. What lies farther from `area` than
// the filters reach is black.
void MakeSmallPicture(const Picture& image, const Picture& small, const FRect& area, bool composed, MEM_INFO& memory) {
    // The weights sum to 1, 8 * 0.04 + 4 * 0.17, so even areas keep their level.
    constexpr float kKernel[4][4] = {
        {0, 0.04f, 0.04f, 0}, {0.04f, 0.17f, 0.17f, 0.04f}, {0.04f, 0.17f, 0.17f, 0.04f}, {0, 0.04f, 0.04f, 0}};
    constexpr int kReach = 10;
    const int cols = small.GetCols(), rows = small.GetRows();
    Scratch scratch(memory);
    const Picture half = scratch.CarveMap<FPixelClassFlt32RGB>(cols, rows, kNoMemory);
    // Keeps the rectangle off the edges, as SimpleResize0p5 needs. For a size of 3 or less both
    // ends become 1 and the rectangle is empty.
    auto limit = [](int value, int size) { return std::max(std::min(value, size - 2), 1); };
    const FRect seen(limit(area.GetLeft() - kReach, cols), limit(area.GetTop() - kReach, rows),
                     limit(area.GetRight() + kReach, cols), limit(area.GetBottom() + kReach, rows));
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32RGB *row = half.GetRowPtr(y), *end = row + cols;
            const bool isSeen = y >= seen.GetTop() && y < seen.GetBottom();
            std::fill(row, isSeen ? row + seen.GetLeft() : end, FPixelClassFlt32RGB{});
            if (isSeen) std::fill(row + seen.GetRight(), end, FPixelClassFlt32RGB{});
        }
    });
    SimpleResize0p5(image, half, kKernel, seen);
    if (!composed) ReduceNoiseQuickly(half, memory);
    SimpleDespeckle(half, small, area);
}

}  // namespace

void MakeRetinexMap(const Map& map, const Picture& image, const FRect& activeArea,
                    const FPixelProc2::RetinexCapture& capture, MEM_INFO& memory, const std::atomic<bool>* cancel) {
    const int cols = image.GetCols() / 2, rows = image.GetRows() / 2;
    const FRect area = HalfOf(activeArea, cols, rows);
    // Nothing of the area is left at half size, so the whole map becomes 0.
    if (area.IsEmpty()) {
        for (int y = 0; y < map.GetRows(); ++y) std::fill_n(map.GetRowPtr(y), map.GetCols(), FPixelClass16SMono{0});
        return;
    }
    Scratch scratch(memory);
    const Picture small = scratch.CarveMap<FPixelClassFlt32RGB>(cols, rows, kNoMemory);
    const Map half = scratch.CarveMap<FPixelClass16SMono>(cols, rows, kNoMemory);
    MakeSmallPicture(image, small, area, capture.m_dDivisor > 0, memory);
    FPixelProc2::GenerateRetinexLogGain(PartOf(small, area), PartOf(half, area), capture, memory, cancel);
    // Up to here only the area has been written, but EnlargeMap reads the whole half map and mixes
    // in samples up to two away.
    RepeatEdge(half, area);
    EnlargeMap(half, map);
}
