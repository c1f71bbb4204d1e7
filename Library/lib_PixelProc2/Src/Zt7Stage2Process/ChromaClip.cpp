#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ChromaClip.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

namespace {

constexpr int kRadius = 3;

// The two largest and the two smallest of the values seen so far. Equal values count each.
struct Extremes {
    Float8 largest, second, smallest, secondSmallest;

    Extremes(Float8 a, Float8 b) : largest(Max8(a, b)), second(Min8(a, b)), smallest(second), secondSmallest(largest) {}
    Extremes(Float8 l, Float8 s, Float8 low, Float8 secondLow)
        : largest(l), second(s), smallest(low), secondSmallest(secondLow) {}
    void Add(Float8 v) {
        second = Max8(second, Min8(largest, v));
        largest = Max8(largest, v);
        secondSmallest = Min8(secondSmallest, Max8(smallest, v));
        smallest = Min8(smallest, v);
    }
    void Add(const Extremes& e) {
        second = Max8(Min8(largest, e.largest), Max8(second, e.second));
        largest = Max8(largest, e.largest);
        secondSmallest = Min8(Max8(smallest, e.smallest), Min8(secondSmallest, e.secondSmallest));
        smallest = Min8(smallest, e.smallest);
    }
};

// Extremes of a row of windows, which lie a pixel (three samples) apart.
class ExtremesRow {
public:
    explicit ExtremesRow(int samples) : m_iLine(samples + 16), m_afValues(4 * m_iLine) {}
    void Store(int i, const Extremes& e) {
        StoreFloat8(At(0, i), e.largest);
        StoreFloat8(At(1, i), e.second);
        StoreFloat8(At(2, i), e.smallest);
        StoreFloat8(At(3, i), e.secondSmallest);
    }
    Extremes Load(int i) {
        return {LoadFloat8(At(0, i)), LoadFloat8(At(1, i)), LoadFloat8(At(2, i)), LoadFloat8(At(3, i))};
    }
    // Repeats the outermost of `cols` pixels, which begin behind a border.
    void RepeatEdges(int cols) {
        for (int kind = 0; kind < 4; ++kind)
            for (int i = 0; i < 3 * kRadius; ++i) {
                *At(kind, i) = *At(kind, 3 * kRadius + i % 3);
                *At(kind, 3 * (kRadius + cols) + i) = *At(kind, 3 * (kRadius + cols - 1) + i % 3);
            }
    }

private:
    float* At(int kind, int i) { return m_afValues.data() + kind * m_iLine + i; }
    int m_iLine;
    std::vector<float> m_afValues;
};

// Samples at the end of a row, where fewer than eight may be left.
Float8 LoadUpTo8(const float* samples, int count) {
    if (count >= 8) return LoadFloat8(samples);
    float rest[8] = {};
    std::copy_n(samples, count, rest);
    return LoadFloat8(rest);
}

constexpr int kBorder = 3 * kRadius;  // samples before a row's first

// Of the seven pixels above each other in every column.
void FindColumns(const float* const (&rows)[7], int cols, ExtremesRow& columns) {
    for (int i = 0; i < 3 * cols; i += 8) {
        auto load = [&](int row) { return LoadUpTo8(rows[row] + i, 3 * cols - i); };
        Extremes extremes(load(0), load(1));
        for (int row = 2; row < 7; ++row) extremes.Add(load(row));
        columns.Store(kBorder + i, extremes);
    }
    columns.RepeatEdges(cols);
}

// Joins columns to windows, by way of pairs of columns, and keeps the samples in the middle within them.
void ClipRow(const float* row, int cols, ExtremesRow& columns, ExtremesRow& pairs, float* clipped) {
    const int samples = 3 * cols;
    for (int i = 0; i < samples + 12; i += 8) {
        Extremes pair = columns.Load(i);
        pair.Add(columns.Load(i + 3));
        pairs.Store(i, pair);
    }
    for (int i = 0; i < samples; i += 8) {
        Extremes window = pairs.Load(i);
        window.Add(pairs.Load(i + 6));
        window.Add(pairs.Load(i + 12));
        window.Add(columns.Load(i + 18));
        StoreFloat8(clipped + i, Min8(Max8(LoadUpTo8(row + i, samples - i), window.secondSmallest), window.second));
    }
}

}  // namespace

void YUVMedian(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& yuv,
               int firstRow, int lastRow) {
    // All three channels go through the filter side by side, as they lie in memory; brightness is left out at the end.
    const int cols = yuv.GetCols();
    ExtremesRow columns(3 * cols + 2 * kBorder), pairs(3 * cols + 2 * kBorder);
    std::vector<FPixelClassFlt32RGB> clipped(cols + 8);
    for (int y = firstRow; y <= lastRow; ++y) {
        const float* rows[7];
        for (int i = 0; i < 7; ++i)
            rows[i] = reinterpret_cast<const float*>(yuv.GetRowPtr(std::clamp(y + i - kRadius, 0, yuv.GetRows() - 1)));
        FindColumns(rows, cols, columns);
        ClipRow(rows[kRadius], cols, columns, pairs, reinterpret_cast<float*>(clipped.data()));
        ForColor8(yuv.GetRowPtr(y), target.GetRowPtr(y), cols, [&clipped](const Color8& pixel, int x) {
            const Color8 chroma = LoadColor8(&clipped[x]);
            const Color8 color = ConvertInDoubles(YUV2RGB<Double4>, {pixel.r, chroma.g, chroma.b});
            const Float8 sum = color.r + color.g + color.b;
            return Select8(sum - sum == 0, color, Color8{});
        });
    }
}
