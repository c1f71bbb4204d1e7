/*
 * Enlarges half-size colours to the size of the blue plane, two rows at a time. For each 16
 * columns Restore gets the tolerance and distance weights that suit the guide's brightness from
 * RestorationWeights, lets the adder sum up the half-size colours around, and has Finish turn the
 * sums into a colour and a luma ratio. The half-size rows come from a small ring that FindRow
 * fills on demand. The guide has to have gone through ApplyRawResidual before.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Power.h"

namespace {

constexpr int kReach = 2;

// Sixteen output columns cover eight half-size pixels, an even and an odd column each. Evens and
// Odds part them so that lane n of both belongs to half-size pixel n; FirstPairs and LastPairs
// restore the order.
Float8 Evens(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 0, 2, 4, 6, 8, 10, 12, 14); }
Float8 Odds(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 1, 3, 5, 7, 9, 11, 13, 15); }
Float8 FirstPairs(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 0, 8, 1, 9, 2, 10, 3, 11); }
Float8 LastPairs(Float8 a, Float8 b) { return __builtin_shufflevector(a, b, 4, 12, 5, 13, 6, 14, 7, 15); }

}  // namespace

void ApplyRawResidual(const float* blue, int cols, FPixelClass48RGB* guide) {
    ForColor8(guide, guide, cols, [blue](const Color8& color, int x) {
        // Blue 95 over a guide blue of 45 gives (95 + 5) / (45 + 5) = 2, so all three channels
        // double. The 5 keeps the ratio finite at black.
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
                // Distances in half-size pixels: an output pixel sits a quarter off the centre of
                // the one it lies in, so the five across are 0.25 to 2.25 away. Swapping the axes
                // changes nothing, so 15 pairs suffice; high 2, low 1 is entry 3 + 1 = 4.
                const float x = static_cast<float>(2 * high + 1) / 4, y = static_cast<float>(2 * low + 1) / 4;
                m_afNearness.push_back(Exp(-k * std::sqrt(x * x + y * y)));
            }
        // Fills each level up to 16 entries, which Find loads as four quarters of four.
        m_afNearness.push_back(0);
    }
}

void RestorationWeights::Find(bool composed, RestoredHalf& half) const {
    const Float8 brightest = Max8(Max8(half.guide.r, half.guide.g), half.guide.b);
    half.range = composed ? AllFloat8(25) : Max8(brightest * 25 / 1000, AllFloat8(25));
    // Lanes at 1000 or below come out the same on either path, with level 0 and range 25. A table
    // that isn't adaptive has only the 16 entries used here.
    if (composed || !m_bLevelAdaptive || !Any8(brightest > 1000)) {
        for (int i = 0; i < 16; ++i) half.nearness[i] = AllFloat8(m_afNearness[i]);
        return;
    }
    const Float8 level = Min8(Max8(brightest - 1000, Float8{}), AllFloat8(9000)), a = level / 9000;
    // Brightness 5500 gives level 4500 and a = 0.5, hence a range of 512.5; from 10000 on it stays
    // at 1000.
    half.range = (1 - a) * 25 + a * 1000;
    const Int8 index = ToInt8(level);
    for (int quarter = 0; quarter < 4; ++quarter) {
        Float4 low[4], high[4];
        for (int i = 0; i < 4; ++i) {
            low[i] = LoadFloat4(&m_afNearness[16 * index[i] + 4 * quarter]);
            high[i] = LoadFloat4(&m_afNearness[16 * index[i + 4] + 4 * quarter]);
        }
        // Before this low[i] holds four weights of pixel i, afterwards weight i of pixels 0 to 3;
        // high does the same for pixels 4 to 7.
        Transpose4(low);
        Transpose4(high);
        for (int i = 0; i < 4; ++i)
            half.nearness[4 * quarter + i] = __builtin_shufflevector(low[i], high[i], 0, 1, 2, 3, 4, 5, 6, 7);
    }
}

// A row of half size, its channels apart. The borders repeat the edge.
const float* const* RestoredImage::FindRow(int y) {
    y = std::clamp(y, 0, m_Input.stage1.GetRows() - 1);
    // Restore needs five successive rows at once, and clamping only repeats some, so no two of
    // them compete for one slot and the pointers it collects stay valid.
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
    NearColors near;
    for (int i = 0; i < 5; ++i) std::copy_n(FindRow(y / 2 + i - kReach), 6, near[i]);

    const int cols = m_szImage.GetCols();
    for (int x = 0; x < cols; x += 16) {
        // Where blue is weak beside the other two, its detail is noise.
        const float* const* own = near[kReach];
        const Float8 p2 = LoadFloat8(own[2] + x / 2);
        Float8 damping =
            (LoadFloat8(own[0] + x / 2) + LoadFloat8(own[1] + x / 2) - 2 * p2) / Max8(p2, AllFloat8(0.0001f)) * -4 + 7;
        // Falls smoothly from about 1 to 0.7: equal channels give an exponent of 7 and so 0.9997,
        // red plus green of six times blue gives -9 and almost 0.7.
        damping = 1 - 0.3f / (Exp8(damping) + 1);

        for (int i = 0; i < 2; ++i) {
            const Color8 a = LoadColor8(guide[i] + x), b = LoadColor8(guide[i] + x + 8);
            RestoredHalf halves[2];
            halves[0].guide = {Evens(a.r, b.r), Evens(a.g, b.g), Evens(a.b, b.b)};
            halves[1].guide = {Odds(a.r, b.r), Odds(a.g, b.g), Odds(a.b, b.b)};
            for (RestoredHalf& half : halves) m_Input.weights.Find(m_Input.encoding.composed, half);
            m_Adder.AddUp(near, x / 2, i == 1, halves);

            const Float8 lumaA = LoadFloat8(blue[i] + x), lumaB = LoadFloat8(blue[i] + x + 8);
            const Restored even = Finish(halves[0], Evens(lumaA, lumaB), damping);
            const Restored odd = Finish(halves[1], Odds(lumaA, lumaB), damping);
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

    // The loop above fills whole groups of 16, border included, so the border is blanked last. Of
    // 100 rows, 5 to 95 keep their values.
    for (int i = 0; i < 2; ++i) {
        const bool inside = y + i >= 5 && y + i <= m_szImage.GetRows() - 5;
        for (int plane = 0; plane < ResidualRow::kPlanes; ++plane) {
            float* values = (*rows[i])[static_cast<ResidualRow::Plane>(plane)];
            std::fill(values, values + (inside ? std::min(5, cols) : cols), 0.0f);
            std::fill(values + std::max(cols - 5, 0), values + cols, 0.0f);
        }
    }
}

RestoredImage::Restored RestoredImage::Finish(const RestoredHalf& half, Float8 blue, Float8 damping) const {
    Float8 ratio = LumaRatio(blue, half.luma / half.weights, blue, m_Input.encoding);
    // Damps brightening and darkening alike by working on the inverse below 1: with damping 0.7 a
    // ratio of 2 becomes 1.7, and 0.5 becomes 1 / 1.7.
    ratio = ratio >= 1 ? (ratio - 1) * damping + 1 : 1 / ((1 / ratio - 1) * damping + 1);
    const Color8 color = m_Input.encoding.Encode(
        {half.color.r / half.weights, half.color.g / half.weights, half.color.b / half.weights});
    auto round = [](Float8 v) { return Min8(_mm256_floor_ps(v + 0.5f), AllFloat8(65535)); };
    return {{round(color.r), round(color.g), round(color.b)}, Min8(Max8(ratio, AllFloat8(0.001f)), AllFloat8(1000))};
}
