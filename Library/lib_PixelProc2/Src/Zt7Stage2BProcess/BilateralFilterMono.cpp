/*
 * Averages each pixel of a single plane with its window, where a neighbour weighs less the more it
 * differs in relation to the noise. The constructors fill two tables, one of weights and one of
 * how much larger the noise is taken. Filter picks the column step and the source of the scale
 * once for a whole area, and FilterWindows then turns squared differences into indices of the
 * weights, eight pixels at a time. The scale comes from the frames, or from the noise model with
 * or without a gain map.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using FPixelProc2::NoiseModelOf;

BilateralFilterMonoZt7::BilateralFilterMonoZt7(const NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                                               bool composed)
    : BlueFilter(windowSize), m_Noise(noise), m_fNoiseScaling(noiseScaling) {
    // The factor is 1 / kRangeScale, so a squared difference equal to the scaled variance lands at
    // index 256 and weighs about 1/e. The last index used, 354, still weighs 0.2507.
    for (int i = 0; i < kWeights; ++i) m_afWeights[i] = Exp(static_cast<float>(i) * -0.0039081583f);
    m_afWeights[kWeights] = 0;
    for (size_t i = 0; i < m_afBoost.size(); ++i) {
        // Adding 1 and taking it off again rounds away low bits of the product, so it isn't
        // without effect in float.
        const float x = ((static_cast<float>(i) * 0.0010428254f + 1) - 1) / 15;
        const float dark = i ? Power(x, kBoostPower) : 0;
        // Halfway, at i = 7191, `dark` is about 1/16: the boost is 1.94 for a single exposure, but
        // about 938 for a composition.
        m_afBoost[i] = composed ? (1 - dark) * (kComposedBoost - 1) + 1 : dark * (kMostBoost - 1) + 1;
    }
}

BilateralFilterMonoZt7::BilateralFilterMonoZt7(const NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                                               const FrameStatistics& frames)
    : BilateralFilterMonoZt7(noise, noiseScaling, windowSize, true) {
    // The table of boosts is filled all the same, because with a gain map the other GetScale is
    // used and the frames are not.
    m_Frames = CalculateVarCurrent(frames);
}

// What squared differences are multiplied with, to find their weights.
Float8 BilateralFilterMonoZt7::GetScale(Float8 value) const {
    if (m_Frames) {
        const Float8 variance = CalculateNoiseVar(Max8(value, Float8{}), m_Noise, *m_Frames);
        return kRangeScale / (variance * kComposedBoost) / m_fNoiseScaling;
    }
    return GetScale(value, AllFloat8(1));
}

// The same where `undo` takes the gains of the plane's pixels back.
Float8 BilateralFilterMonoZt7::GetScale(Float8 value, Float8 undo) const {
    auto noiseAt = [this](Double4 v) {
        const Double4 variance = m_Noise.Variance(v);
        // A negative variance would give negative indices, which lie before the table of weights.
        return variance < 0 ? -variance : variance;
    };
    // Keeps 14382 - level between 0 and 14381, inside the table of boosts, which starts at white.
    const Int8 level = ToInt8(Min8(Max8(value, AllFloat8(1)), AllFloat8(14382)));
    // The differences are between multiplied pixels, so `undo` goes in squared: at a gain of 2 a
    // difference of 40 counts as 20, and 1600 x 0.25 = 400. The model gets the value from before
    // the gain, while the boost goes by the multiplied one.
    return undo * undo * kRangeScale / (InDoubles(noiseAt, value * undo) * Gather8(m_afBoost.data(), 14382 - level)) /
           m_fNoiseScaling;
}

void BilateralFilterMonoZt7::Filter(const BlueTile& tile, const FRect& area, Work&, float* target) const {
    auto filter = [&](const auto& scaleAt) {
        if (m_bSkipColumns)
            FilterWindows<2>(tile, area, target, scaleAt);
        else
            FilterWindows<1>(tile, area, target, scaleAt);
    };
    if (!m_pGainMap) return filter([this](Float8 own, int, int) { return GetScale(own); });
    filter([&, place = tile.GetPlace()](Float8 own, int x, int y) {
        const int left = place.GetX() + x;
        // The gain map covers the whole picture, so the tile's place is added. Near the right edge
        // fewer than eight gains are left to load.
        const Float8 gain =
            LoadFloat8(&m_pGainMap->PixelAt(left, place.GetY() + y)->v, std::min(8, m_pGainMap->GetCols() - left));
        // A gain of 0 or less counts as 1, which avoids a division by zero.
        return GetScale(own, gain > 0 ? 1 / gain : AllFloat8(1));
    });
}

// `scaleAt(own, x, y)` is for eight pixels. Every `step`th column of a window counts.
template <int step, class ScaleAt>
void BilateralFilterMonoZt7::FilterWindows(const BlueTile& tile, const FRect& area, float* target,
                                           const ScaleAt& scaleAt) const {
    const int half = m_iHalf, line = tile.GetLine();
    const float* const table = m_afWeights.data();
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        // Windows end at the last row: with half = 7 and 3 rows below y there are 11 rows instead
        // of 15. Above there is no such limit, so the area has to start low enough.
        const int rows = std::min(half, tile.LastRow() - y) + half + 1;
        // Starts at a multiple of 8, so pixels beside the area are written too; the caller has to
        // put its own values there afterwards.
        for (int x = area.GetLeft() / 8 * 8; x < area.GetRight(); x += 8) {
            const Float8 own = LoadFloat8(tile.Row(y) + x), scale = scaleAt(own, x, y), last = AllFloat8(kWeights);
            Float8 sum{}, weights{};
            const float* window = tile.Row(y - half) + x;
            for (int row = 0; row < rows; ++row, window += line) {
#pragma GCC unroll 2  // a tenth faster
                for (int dx = -half; dx <= half; dx += step) {
                    const Float8 value = LoadFloat8(window + dx), difference = value - own;
                    // Half a step is added to round to the nearest index, and all that is too
                    // different ends at the last entry, which is 0.
                    const Float8 index = Min8(difference * difference * scale + 0.5f, last);
                    const Float8 weight = Gather8(table, ToInt8(index));
                    weights += weight;
                    sum += weight * value;
                }
            }
            Float8 mean = sum / weights;
            if constexpr (step > 1) mean = weights > 0 ? mean : own;  // whose own column may be left out
            StoreFloat8(target + y * BlueTile::kCols + x, mean);
        }
    }
}
