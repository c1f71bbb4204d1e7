#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueDenoising.h"

#include <algorithm>
#include <cmath>
#include <new>

BlendAmounts GetBlendAmounts(const Zt7Stage2BProcParams& params, bool composed) {
    BlendAmounts amounts;
    if (params.m_fISOGain < 1 || params.m_uiISOReduction > 1 || params.m_bComposed) {
        amounts.fill(params.m_fLumaNRstrength);
        return amounts;
    }
    if (composed) return {0.05, 0.05, 0.05, 0.05, 0.05, 0.05, 0.05, 0.07, 0.1, 0.2, 0.4, 0.8, 1, 1, 1};
    static constexpr float kStrengths[] = {0.5f, 0.8f, 1, 1.15f, 1.4f};
    float strength = kStrengths[std::clamp(static_cast<int>(std::round(params.m_fLumaIndex)), 0, 4)];
    if (params.m_bReducedRes) strength /= 2 - params.m_fReduction;
    Initialize_ptsBlendNRLUT(amounts.data(), strength, params);
    return amounts;
}

BlendNR::BlendNR(const Zt7Stage2BProcParams& params, bool composed)
    : m_fLevelScale(16384 / params.m_fSatThreshold),
      m_Amounts(GetBlendAmounts(params, composed).data(), kLevelSteps, static_cast<int32_t>(std::size(kLevelSteps)),
                16384) {
    if (!m_Amounts.IsAvailable()) throw std::bad_alloc();
}

Float8 BlendNR::Blend(Float8 own, Float8 filtered) const {
    const Float8 part = Min8(Max8(m_Amounts.At(filtered * m_fLevelScale), Float8{}), AllFloat8(1));
    return own * (1 - part) + filtered * part;
}

void BlueDenoising::CleanTile(const BlueTile& tile, const FRect& filtered, const FRect& place, BlueFilter::Work& work,
                              float* clean) const {
    const int cols = place.GetCols(), rows = place.GetRows();
    FRect area(std::max(filtered.GetLeft() - place.GetLeft(), 0), std::max(filtered.GetTop() - place.GetTop(), 0),
               std::min(filtered.GetRight() - place.GetLeft(), cols),
               std::min(filtered.GetBottom() - place.GetTop(), rows));
    if (area.IsEmpty()) area = FRect();
    m_Filter.Filter(tile, area, work, clean);
    for (int y = 0; y < rows; ++y) {
        const float* own = tile.Row(y);
        float* row = clean + y * BlueTile::kCols;
        const bool inside = y >= area.GetTop() && y < area.GetBottom();
        std::copy(own, own + (inside ? area.GetLeft() : cols), row);
        if (inside) std::copy(own + area.GetRight(), own + cols, row + area.GetRight());
        for (int x = 0; x < cols; x += 8)
            StoreFloat8(row + x, m_Blending.Blend(LoadFloat8(own + x), LoadFloat8(row + x)));
    }
}
