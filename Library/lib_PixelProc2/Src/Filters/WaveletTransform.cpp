#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include <algorithm>
#include <cstdio>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

constexpr int kLevels = 6;

// The steps below go over a run of samples. Where `out` is also an input, it is the same sample.

void Lift(float* out, const float* in, float weight, const float* a, const float* b, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] + weight * (a[i] + b[i]);
}
void Multiply(float* out, const float* in, float factor, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] * factor;
}
void Divide(float* out, const float* in, float divisor, int count) {
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) out[i] = in[i] / divisor;
}

// One level: its part of the plane, and work memory of the same size.
struct Level {
    const FPixmapTemplate<FPixelClassFlt32Mono>& plane;
    float* work;
    int cols, rows;
    // All are single-precision numbers, so single-precision arithmetic rounds no differently from double.
    float predict, update, norm;

    Level(const FPixmapTemplate<FPixelClassFlt32Mono>& thePlane, const LCEData& settings, float* theWork, int level)
        : plane(thePlane),
          work(theWork),
          cols(plane.GetCols() >> level & ~1),
          rows(plane.GetRows() >> level & ~1),
          predict(static_cast<float>(settings.m_dPredict)),
          update(static_cast<float>(settings.m_dUpdate)),
          norm(static_cast<float>(settings.m_dNormalisation)) {}

    float* PlaneRow(int y) const { return &plane.GetRowPtr(y)->v; }
    float* WorkRow(int y) const { return work + static_cast<ptrdiff_t>(y) * cols; }

    // Columns do not depend on each other: each worker takes some and goes down all rows.
    template <class Body>
    void ForColumns(const Body& body) const {
        constexpr int kBlock = 64;
        if (rows == 0) return;
        ForRowBands(static_cast<uint32_t>((cols + kBlock - 1) / kBlock), NumSysCores(), [&](int first, int last) {
            body(first * kBlock, std::min((last + 1) * kBlock, cols) - first * kBlock);
        });
    }

    // From the plane to the work memory: even rows become the upper half, odd rows the lower.
    void SplitRows() const {
        const int half = rows / 2;
        ForColumns([&](int x, int count) {
            auto even = [&](int i) { return PlaneRow(2 * std::min(i, half - 1)) + x; };
            auto low = [&](int i) { return WorkRow(i) + x; };
            auto high = [&](int i) { return WorkRow(half + std::max(i, 0)) + x; };
            for (int i = 0; i < half; ++i) {
                Lift(high(i), PlaneRow(2 * i + 1) + x, -predict, even(i), even(i + 1), count);
                Lift(low(i), even(i), update, high(i - 1), high(i), count);
                Multiply(low(i), low(i), norm, count);
                if (i > 0) Divide(high(i - 1), high(i - 1), norm, count);
            }
            Divide(high(half - 1), high(half - 1), norm, count);
        });
    }
    // From the work memory to the plane: even columns become the left half, odd columns the right.
    void SplitColumns() const {
        const int half = cols / 2;
        if (half == 0) return;
        ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
            for (int y = first; y <= last; ++y) {
                const float* from = WorkRow(y);
                float *low = PlaneRow(y), *high = low + half;
                for (int i = 0; i < half; ++i) low[i] = from[2 * i], high[i] = from[2 * i + 1];
                Lift(high, high, -predict, low, low + 1, half - 1);
                Lift(high + half - 1, high + half - 1, -predict, low + half - 1, low + half - 1, 1);
                Lift(low, low, update, high, high, 1);
                Lift(low + 1, low + 1, update, high, high + 1, half - 1);
                Multiply(low, low, norm, half);
                Divide(high, high, norm, half);
            }
        });
    }

    void MergeColumns() const {
        const int half = cols / 2;
        if (half == 0) return;
        ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
            for (int y = first; y <= last; ++y) {
                float *low = PlaneRow(y), *high = low + half;
                Divide(low, low, norm, half);
                Multiply(high, high, norm, half);
                Lift(low, low, -update, high, high, 1);
                Lift(low + 1, low + 1, -update, high, high + 1, half - 1);
                Lift(high, high, predict, low, low + 1, half - 1);
                Lift(high + half - 1, high + half - 1, predict, low + half - 1, low + half - 1, 1);
                float* to = WorkRow(y);
                for (int i = 0; i < half; ++i) to[2 * i] = low[i], to[2 * i + 1] = high[i];
            }
        });
    }
    void MergeRows() const {
        const int half = rows / 2;
        ForColumns([&](int x, int count) {
            auto even = [&](int i) { return PlaneRow(2 * std::min(i, half - 1)) + x; };
            auto odd = [&](int i) { return PlaneRow(2 * i + 1) + x; };
            auto high = [&](int i) { return WorkRow(half + std::max(i, 0)) + x; };
            for (int i = 0; i < half; ++i) {
                Multiply(high(i), high(i), norm, count);
                Divide(even(i), WorkRow(i) + x, norm, count);
                Lift(even(i), even(i), -update, high(i - 1), high(i), count);
                if (i > 0) Lift(odd(i - 1), high(i - 1), predict, even(i - 1), even(i), count);
            }
            Lift(odd(half - 1), high(half - 1), predict, even(half - 1), even(half - 1), count);
        });
    }
};

// The memory for the first level, which needs the most.
float* CarveWork(Scratch& scratch, const FPixmap& plane, const char* step) {
    unsigned long long count = static_cast<uint64_t>(plane.GetCols()) * static_cast<uint64_t>(plane.GetRows());
    unsigned long long needed = count * sizeof(float), left = scratch.GetFree();
    char log[200];
    std::snprintf(log, sizeof log,
                  "Utils -> LCE -> DWT ->%s: Not enough memory skipped. LEVEL = 0\n"
                  "Memory needed = %llu;  Memory left = %llu\n",
                  step, needed, left);
    return scratch.Carve<float>(count, log);
}

}  // namespace

void Do_DWT_forward(FPixmapTemplate<FPixelClassFlt32Mono>* plane, LCEData* settings) {
    Scratch scratch(*settings->m_pMemInfo);
    float* work = CarveWork(scratch, *plane, "Do_DWT_forward() -> Row split");
    for (int i = 0; i < kLevels; ++i) {
        Level level(*plane, *settings, work, i);
        level.SplitRows();
        level.SplitColumns();
    }
}

void Do_DWT_backward(FPixmapTemplate<FPixelClassFlt32Mono>* plane, LCEData* settings) {
    Scratch scratch(*settings->m_pMemInfo);
    float* work = CarveWork(scratch, *plane, "Do_DWT_backward() -> Col split");
    for (int i = kLevels; i-- > 0;) {
        Level level(*plane, *settings, work, i);
        level.MergeColumns();
        level.MergeRows();
    }
}
