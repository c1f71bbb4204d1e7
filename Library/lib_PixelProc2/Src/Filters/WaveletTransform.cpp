/*
 * Splits a picture into wavelet levels and rebuilds it, by lifting steps across pairs of rows and
 * along each row. Do_DWT_forward runs Split level by level, each reading the top left quarter that
 * the level before wrote; Do_DWT_backward runs Merge from the coarsest level and overwrites those
 * quarters on its way to the finest. Within a level, bands of rows work side by side, and each
 * works out the rows it needs from its neighbour again instead of waiting for them.
 */
#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// The steps below go over a run of samples. Where `out` is also an input, it is the same sample.

void Lift(float* out, const float* in, float weight, const float* a, const float* b, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] + weight * (a[i] + b[i]);
}
void Multiply(float* out, const float* in, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] * kWaveletNorm;
}
void Divide(float* out, const float* in, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] / kWaveletNorm;
}

// Even columns become `low`, odd ones `high`, each `half` long.
void SplitRow(const float* from, float* low, float* high, int half) {
#pragma GCC ivdep
    for (int i = 0; i < half; ++i) low[i] = from[2 * i], high[i] = from[2 * i + 1];
    // For the row 1 2 3 4, `low` starts as 1 3 and `high` as 2 4. The odd ones become 2 - 0.5 * (1
    // + 3) = 0 and 4 - 0.5 * (3 + 3) = 1, then the even ones 1 + 0.25 * (0 + 0) = 1 and 3 + 0.25 *
    // (0 + 1) = 3.25, all before the norm.
    Lift(high, high, -kWaveletPredict, low, low + 1, half - 1);
    // The last odd column has no even one to its right, so the left neighbour counts twice; the
    // first even column does the same with its right one.
    Lift(high + half - 1, high + half - 1, -kWaveletPredict, low + half - 1, low + half - 1, 1);
    Lift(low, low, kWaveletUpdate, high, high, 1);
    Lift(low + 1, low + 1, kWaveletUpdate, high, high + 1, half - 1);
    Multiply(low, low, half);
    Divide(high, high, half);
}

// And back. `work` has room for a row.
void MergeRow(const float* from, float* work, float* to, int half) {
    float *low = work, *high = work + half;
    // The steps of SplitRow are undone in reverse order: the even samples need the differences as
    // they were, and the odd ones need the even samples already restored.
    Divide(low, from, half);
    Multiply(high, from + half, half);
    Lift(low, low, -kWaveletUpdate, high, high, 1);
    Lift(low + 1, low + 1, -kWaveletUpdate, high, high + 1, half - 1);
    Lift(high, high, kWaveletPredict, low, low + 1, half - 1);
    Lift(high + half - 1, high + half - 1, kWaveletPredict, low + half - 1, low + half - 1, 1);
#pragma GCC ivdep
    for (int i = 0; i < half; ++i) to[2 * i] = low[i], to[2 * i + 1] = high[i];
}

// Rows that a band works with, handed round.
class Rows {
public:
    Rows(int count, int cols) : m_iCols(cols), m_Samples(static_cast<size_t>(count) * static_cast<size_t>(cols)) {}
    float* operator[](int i) { return m_Samples.data() + static_cast<ptrdiff_t>(i) * m_iCols; }

private:
    int m_iCols;
    std::vector<float> m_Samples;
};

// Pairs of rows become a row of the upper half of the plane and one of the lower.
void Split(const ReadWaveletRow& read, const ChangeWaveletDetails& change, int level,
           const FPixmapTemplate<FPixelClassFlt32Mono>& plane) {
    const int cols = plane.GetCols(), half = plane.GetRows() / 2;
    ForRowBands(static_cast<uint32_t>(half), NumSysCores(), [&](int first, int last) {
        Rows rows(6, cols);
        float *even = rows[0], *odd = rows[1], *nextEven = rows[2], *low = rows[3], *high = rows[4], *before = rows[5];
        const int start = std::max(first - 1, 0);  // its upper row is needed, its lower one belongs to another band
        read(2 * start, even);
        for (int i = start; i <= last; ++i) {
            read(2 * i + 1, odd);
            if (i + 1 < half) read(2 * i + 2, nextEven);
            // Below the last pair there is no further even row, so its own counts twice.
            Lift(high, odd, -kWaveletPredict, even, i + 1 < half ? nextEven : even, cols);
            if (i >= first) {
                Lift(low, even, kWaveletUpdate, i > 0 ? before : high, high, cols);
                Multiply(low, low, cols);
                // `odd` is no longer needed and takes the scaled differences, because `high` has
                // to stay unscaled to serve as `before` for the next pair.
                Divide(odd, high, cols);
                float *top = &plane.GetRowPtr(i)->v, *bottom = &plane.GetRowPtr(half + i)->v;
                SplitRow(low, top, top + cols / 2, cols / 2);
                SplitRow(odd, bottom, bottom + cols / 2, cols / 2);
                // The left half of the top row is the smaller picture and is not offered for
                // change. Several bands call this at once, so `change` has to cope with that.
                change(level, top + cols / 2, cols / 2);
                change(level, bottom, cols);
            }
            std::swap(before, high);
            std::swap(even, nextEven);
        }
    });
}

void Merge(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, const TakeWaveletRow& take) {
    const int cols = plane.GetCols(), half = plane.GetRows() / 2;
    ForRowBands(static_cast<uint32_t>(half), NumSysCores(), [&](int first, int last) {
        Rows rows(6, cols);
        float *even = rows[0], *odd = rows[1], *nextEven = rows[2], *high = rows[3], *nextHigh = rows[4];
        auto mergeHigh = [&](int i, float* to) {
            MergeRow(&plane.GetRowPtr(half + i)->v, rows[5], to, cols / 2);
            Multiply(to, to, cols);
        };
        auto mergeEven = [&](int i, const float* highBefore, const float* highHere, float* to) {
            MergeRow(&plane.GetRowPtr(i)->v, rows[5], to, cols / 2);
            Divide(to, to, cols);
            Lift(to, to, -kWaveletUpdate, highBefore, highHere, cols);
        };
        mergeHigh(first, high);
        // `nextHigh` is lent to the differences of the pair above until the even row is done; the
        // loop then fills it anew.
        if (first > 0) mergeHigh(first - 1, nextHigh);
        mergeEven(first, first > 0 ? nextHigh : high, high, even);
        for (int i = first; i <= last; ++i) {
            if (i + 1 < half) {
                mergeHigh(i + 1, nextHigh);
                mergeEven(i + 1, high, nextHigh, nextEven);
            }
            // An odd row needs the restored even rows on both sides, which is why the loop works
            // one pair ahead.
            Lift(odd, high, kWaveletPredict, even, i + 1 < half ? nextEven : even, cols);
            take(2 * i, even);
            take(2 * i + 1, odd);
            std::swap(high, nextHigh);
            std::swap(even, nextEven);
        }
    });
}

}  // namespace

WaveletLevels CarveWaveletLevels(int cols, int rows, Scratch& scratch, const char* log) {
    WaveletLevels levels;
    // A picture of 128 x 64 gives planes from 128 x 64 down to 4 x 2, so that even the last one
    // can be halved.
    for (int i = 0; i < kWaveletLevels; ++i)
        levels.push_back(scratch.CarveMap<FPixelClassFlt32Mono>(cols >> i, rows >> i, log));
    return levels;
}

void Do_DWT_forward(const ReadWaveletRow& read, const ChangeWaveletDetails& change, const WaveletLevels& levels) {
    Split(read, change, 0, levels[0]);
    // The order matters, as each level reads what the one before has finished.
    for (int i = 1; i < kWaveletLevels; ++i) {
        const auto& finer = levels[i - 1];
        Split([&](int y, float* row) { std::copy_n(&finer.GetRowPtr(y)->v, finer.GetCols() / 2, row); }, change, i,
              levels[i]);
    }
}

void Do_DWT_backward(const WaveletLevels& levels, const TakeWaveletRow& take) {
    for (int i = kWaveletLevels; --i > 0;) {
        const auto& finer = levels[i - 1];
        Merge(levels[i],
              [&](int y, const float* row) { std::copy_n(row, finer.GetCols() / 2, &finer.GetRowPtr(y)->v); });
    }
    Merge(levels[0], take);
}
