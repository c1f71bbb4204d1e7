#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Power.h"

namespace {

constexpr int kReach = 2;

// Where the pixels around lie, in quarters of a half-size pixel: from an even row or column, and from an odd one.
constexpr int kOffsets[2][5] = {{-7, -3, 1, 5, 9}, {-9, -5, -1, 3, 7}};

// Distances have 15 kinds, as directions and order don't matter: 1 x 1, 3 x 1, 3 x 3, 5 x 1 ... quarters.
constexpr int KindOf(int a, int b) {
    int high = std::max(a < 0 ? -a : a, b < 0 ? -b : b) / 2, low = std::min(a < 0 ? -a : a, b < 0 ? -b : b) / 2;
    return high * (high + 1) / 2 + low;
}
constexpr auto kKinds = [] {
    std::array<std::array<int, 25>, 4> kinds{};
    for (int phase = 0; phase < 4; ++phase)
        for (int tap = 0; tap < 25; ++tap)
            kinds[phase][tap] = KindOf(kOffsets[phase / 2][tap / 5], kOffsets[phase % 2][tap % 5]);
    return kinds;
}();

// a / b for the same b again and again, to the last bit.
struct Divisor {
    Float8 value, inverse;
    explicit Divisor(Float8 v) : value(v), inverse(1 / v) {}
    Float8 Divide(Float8 a) const {
        const Float8 near = a * inverse, rest = _mm256_fnmadd_ps(near, value, a);
        return _mm256_fmadd_ps(rest, inverse, near);
    }
};

Float8 Evens(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 0, 2, 4, 6, 8, 10, 12, 14); }
Float8 Odds(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 1, 3, 5, 7, 9, 11, 13, 15); }
Float8 FirstPairs(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 0, 8, 1, 9, 2, 10, 3, 11); }
Float8 LastPairs(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 4, 12, 5, 13, 6, 14, 7, 15); }

}  // namespace

void ApplyRawResidual(const float* blue, int cols, FPixelClass48RGB* guide) {
    ForColor8(guide, guide, cols, [blue](const Color8& color, int x) {
        const Float8 ratio = (Max8(LoadFloat8(blue + x), Float8{}) + 5) / (color.b + 5);
        return ForChannels([ratio](Float8 v) { return Min8(v * ratio + 0.5f, AllFloat8(32767)); }, color);
    });
}

RestorationWeights::RestorationWeights(bool levelAdaptive) : m_bLevelAdaptive(levelAdaptive) {
    constexpr int kLevels = 9000;
    for (int level = 0; level <= (levelAdaptive ? kLevels : 0); ++level) {
        const float a = static_cast<float>(level) / 9000, k = 3 * a + (1 - a);
        for (int high = 0; high < 5; ++high)
            for (int low = 0; low <= high; ++low) {
                const float x = static_cast<float>(2 * high + 1) / 4, y = static_cast<float>(2 * low + 1) / 4;
                m_afNearness.push_back(Exp(-k * std::sqrt(x * x + y * y)));
            }
        m_afNearness.push_back(0);
    }
}

void RestorationWeights::Find(const Color8& guide, bool composed, Lanes& lanes) const {
    const Float8 brightest = Max8(Max8(guide.r, guide.g), guide.b);
    lanes.range = composed ? AllFloat8(25) : Max8(brightest * 25 / 1000, AllFloat8(25));
    if (composed || !m_bLevelAdaptive || !Any8(brightest > 1000)) {
        for (int i = 0; i < 16; ++i) lanes.nearness[i] = AllFloat8(m_afNearness[i]);
        return;
    }
    const Float8 level = Min8(Max8(brightest - 1000, Float8{}), AllFloat8(9000)), a = level / 9000;
    lanes.range = (1 - a) * 25 + a * 1000;
    const Int8 index = ToInt8(level);
    for (int quarter = 0; quarter < 4; ++quarter) {
        Float4 low[4], high[4];
        for (int i = 0; i < 4; ++i) {
            low[i] = LoadFloat4(&m_afNearness[16 * index[i] + 4 * quarter]);
            high[i] = LoadFloat4(&m_afNearness[16 * index[i + 4] + 4 * quarter]);
        }
        Transpose4(low);
        Transpose4(high);
        for (int i = 0; i < 4; ++i)
            lanes.nearness[4 * quarter + i] = __builtin_shufflevector(low[i], high[i], 0, 1, 2, 3, 4, 5, 6, 7);
    }
}

// A row of half size, its channels apart. The borders repeat the edge.
const float* const* RestoredImage::FindRow(int y) {
    y = std::clamp(y, 0, m_Input.stage1.GetRows() - 1);
    HalfRow& row = m_aRows[y % 8];
    if (row.y == y) return row.planes;
    const int cols = m_Input.stage1.GetCols(), line = cols + 2 * kReach + 24;
    row.values.resize(6 * line);
    row.y = y;
    for (int i = 0; i < 6; ++i) {
        const FPixelClassFlt32RGB* pixels = (i < 3 ? m_Input.stage1 : m_Input.stage2).GetRowPtr(y);
        auto from = reinterpret_cast<const float*>(pixels) + i % 3;
        float* to = &row.values[i * line + kReach];
        for (int x = 0; x < cols; ++x) to[x] = from[3 * x];
        std::fill(to - kReach, to, to[0]);
        std::fill(to + cols, to + line - kReach, to[cols - 1]);
        row.planes[i] = to;
    }
    return row.planes;
}

void RestoredImage::Restore(int y, const FPixelClass48RGB* const (&guide)[2], const float* const (&blue)[2],
                            ResidualRow* const (&rows)[2]) {
    Near near;
    for (int i = 0; i < 5; ++i) std::copy_n(FindRow(y / 2 + i - kReach), 6, near[i]);

    const int cols = m_szImage.GetCols();
    for (int x = 0; x < cols; x += 16) {
        // Where blue is weak beside the other two, its detail is noise.
        const float* const* own = near[kReach];
        const Float8 p2 = LoadFloat8(own[2] + x / 2);
        Float8 damping =
            (LoadFloat8(own[0] + x / 2) + LoadFloat8(own[1] + x / 2) - 2 * p2) / Max8(p2, AllFloat8(0.0001f)) * -4 + 7;
        damping = 1 - 0.3f / (Exp8(damping) + 1);

        for (int i = 0; i < 2; ++i) {
            const Color8 a = LoadColor8(guide[i] + x), b = LoadColor8(guide[i] + x + 8);
            const Float8 lumaA = LoadFloat8(blue[i] + x), lumaB = LoadFloat8(blue[i] + x + 8);
            const Restored even = RestoreEight(near, x / 2, 2 * i, {Evens(a.r, b.r), Evens(a.g, b.g), Evens(a.b, b.b)},
                                               Evens(lumaA, lumaB), damping);
            const Restored odd = RestoreEight(near, x / 2, 2 * i + 1, {Odds(a.r, b.r), Odds(a.g, b.g), Odds(a.b, b.b)},
                                              Odds(lumaA, lumaB), damping);
            auto set = [&](int at, auto join) {
                rows[i]->Set(
                    at,
                    {join(even.color.r, odd.color.r), join(even.color.g, odd.color.g), join(even.color.b, odd.color.b)},
                    join(even.ratio, odd.ratio));
            };
            set(x, FirstPairs);
            set(x + 8, LastPairs);
        }
    }

    for (int i = 0; i < 2; ++i) {
        const bool inside = y + i >= 5 && y + i <= m_szImage.GetRows() - 5;
        for (int plane = 0; plane < ResidualRow::kPlanes; ++plane) {
            float* values = (*rows[i])[static_cast<ResidualRow::Plane>(plane)];
            std::fill(values, values + (inside ? std::min(5, cols) : cols), 0.0f);
            std::fill(values + std::max(cols - 5, 0), values + cols, 0.0f);
        }
    }
}

RestoredImage::Restored RestoredImage::RestoreEight(const Near& near, int x, int phase, const Color8& guide,
                                                    Float8 blue, Float8 damping) const {
    RestorationWeights::Lanes lanes;
    m_Input.weights.Find(guide, m_Input.encoding.composed, lanes);
    const Divisor range(lanes.range);
    Float8 weights{}, luma{};
    Color8 sum{};
    for (int y = 0; y < 5; ++y) {
        const float* row[6];
        for (int i = 0; i < 6; ++i) row[i] = near[y][i] + x - kReach;
#pragma GCC unroll 5
        for (int i = 0; i < 5; ++i) {
            const Float8 p2 = LoadFloat8(row[2] + i);
            const Float8 difference =
                Abs8(LoadFloat8(row[0] + i) - guide.r) + Abs8(LoadFloat8(row[1] + i) - guide.g) + Abs8(p2 - guide.b);
            const Float8 weight = lanes.nearness[kKinds[phase][5 * y + i]] / (range.Divide(difference) + 1);
            weights += weight;
            luma += weight * p2;
            sum.r += weight * LoadFloat8(row[3] + i);
            sum.g += weight * LoadFloat8(row[4] + i);
            sum.b += weight * LoadFloat8(row[5] + i);
        }
    }

    Float8 ratio = LumaRatio(blue, luma / weights, blue, m_Input.encoding);
    ratio = ratio >= 1 ? (ratio - 1) * damping + 1 : 1 / ((1 / ratio - 1) * damping + 1);
    const Color8 color = m_Input.encoding.Encode({sum.r / weights, sum.g / weights, sum.b / weights});
    auto round = [](Float8 v) { return Min8(_mm256_floor_ps(v + 0.5f), AllFloat8(65535)); };
    return {{round(color.r), round(color.g), round(color.b)}, Min8(Max8(ratio, AllFloat8(0.001f)), AllFloat8(1000))};
}
