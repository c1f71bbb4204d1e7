#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using FPixelProc2::NoiseModelOf;

BilateralFilterMonoZt7::BilateralFilterMonoZt7(const NoiseModelOf<double>& noise, float noiseScaling, int windowSize)
    : m_Noise(noise), m_fNoiseScaling(noiseScaling), m_iHalf(windowSize / 2) {
    for (int i = 0; i < kWeights; ++i) m_afWeights[i] = Exp(static_cast<float>(i) * -0.0039081583f);
    m_afWeights[kWeights] = 0;
    for (size_t i = 0; i < m_afBoost.size(); ++i) {
        const float x = ((static_cast<float>(i) * 0.0010428254f + 1) - 1) / 15;
        m_afBoost[i] = (i ? Power(x, kBoostPower) : 0) * (kMostBoost - 1) + 1;
    }
}

BilateralFilterMonoZt7::BilateralFilterMonoZt7(const NoiseModelOf<double>& noise, float noiseScaling, int windowSize,
                                               const FrameStatistics& frames)
    : BilateralFilterMonoZt7(noise, noiseScaling, windowSize) {
    m_Frames = CalculateVarCurrent(frames);
}

// What squared differences are multiplied with, to find their weights.
Float8 BilateralFilterMonoZt7::GetScale(Float8 value) const {
    if (m_Frames) {
        const Float8 variance = CalculateNoiseVar(Max8(value, Float8{}), m_Noise, *m_Frames);
        return kRangeScale / (variance * kComposedBoost) / m_fNoiseScaling;
    }
    auto noiseAt = [this](Double4 v) {
        const Double4 variance = m_Noise.Variance(v);
        return variance < 0 ? -variance : variance;
    };
    const Int8 level = ToInt8(Min8(Max8(value, AllFloat8(1)), AllFloat8(14382)));
    return kRangeScale / (InDoubles(noiseAt, value) * Gather8(m_afBoost.data(), 14382 - level)) / m_fNoiseScaling;
}

void BilateralFilterMonoZt7::Filter(const BlueTile& tile, const FRect& area, Work&, float* target) const {
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        const int top = y - m_iHalf, bottom = std::min(y + m_iHalf, tile.LastRow());
        for (int x = area.GetLeft() / 8 * 8; x < area.GetRight(); x += 8) {
            const float* centre = tile.Row(y) + x;
            const Float8 own = LoadFloat8(centre), scale = GetScale(own), last = AllFloat8(kWeights);
            Float8 sum{}, weights{};
            for (int row = top; row <= bottom; ++row) {
                const float* window = tile.Row(row) + x;
                for (int dx = -m_iHalf; dx <= m_iHalf; ++dx) {
                    const Float8 value = LoadFloat8(window + dx), difference = value - own;
                    const Float8 index = Min8(difference * difference * scale + 0.5f, last);
                    const Float8 weight = Gather8(m_afWeights.data(), ToInt8(index));
                    weights += weight;
                    sum += weight * value;
                }
            }
            StoreFloat8(target + y * BlueTile::kCols + x, sum / weights);
        }
    }
}
