/*
 * Decides how much of a filtered plane replaces the original by brightness, and applies this to
 * one tile at a time. GetBlendAmounts picks the amounts from the job, BlendNR makes a lookup table
 * of them, and CleanTile runs the filter, restores what lies outside its area and blends the rows.
 * Everything in BlendNR is set up at construction, so tiles only read it.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueDenoising.h"

#include <algorithm>
#include <new>

#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"

BlendAmounts GetBlendAmounts(const DevelopJob& job, const Zt7Stage2BProcParams& params) {
    if (job.m_Capture.m_fISOGain < 1 || job.m_Geometry.m_uiISOReduction > 1 || job.m_Settings.m_bComposed) {
        BlendAmounts amounts;
        amounts.fill(params.m_fLumaNRstrength);
        return amounts;
    }
    if (job.m_bComposedNoise) return {0.05, 0.05, 0.05, 0.05, 0.05, 0.05, 0.05, 0.07, 0.1, 0.2, 0.4, 0.8, 1, 1, 1};
    static constexpr float kStrengths[] = {0.5f, 0.8f, 1, 1.15f, 1.4f};
    // NoiseStep has to stay within 0 to 4 here and for the levels further down, as neither table
    // is checked.
    float strength = kStrengths[NoiseStep(job.m_Values.m_dLuma)];
    // A reduction of 1 leaves the strength as it is, and one of 0.5 divides it by 1.5.
    if (job.m_Settings.m_bReducedImageProc) strength /= 2 - params.m_fReduction;
    return Initialize_ptsBlendNRLUT(job, strength);
}

BlendAmounts Initialize_ptsBlendNRLUT(const DevelopJob& job, float strength) {
    // Three steps of the strength, for dark, middle and bright pixels.
    auto steps = [strength](double dark, size_t middleFrom, double middle, size_t brightFrom, double bright) {
        BlendAmounts amounts;
        for (size_t i = 0; i < amounts.size(); ++i) {
            const double part = i < middleFrom ? dark : i < brightFrom ? middle : bright;
            // At strength 1.4 the parts 0.7, 0.6 and 0.5 become 0.98, 0.84 and 0.7. However weak
            // the strength, a tenth of the filtered plane is still taken.
            amounts[i] = Limit(part * strength, static_cast<double>(0.1f), 1.0);
        }
        return amounts;
    };
    if (job.m_Settings.m_usColorModeName == "Portrait") return steps(0.7, 6, 0.6, 8, 0.5);
    if (job.m_Settings.m_bBnW) return steps(0.6, 8, 0.5, 10, 0.4);

    static constexpr BlendAmounts kLevels[] = {
        {},
        {0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.34, 0.34, 0.36, 0.39, 0.43, 0.46, 0.46},
        {0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.51, 0.52, 0.53, 0.56, 0.6, 0.66, 0.7, 0.7},
        {0.62, 0.62, 0.62, 0.62, 0.62, 0.62, 0.62, 0.63, 0.64, 0.66, 0.69, 0.74, 0.82, 0.87, 0.87},
        {0.72, 0.72, 0.72, 0.72, 0.72, 0.72, 0.72, 0.73, 0.74, 0.76, 0.8, 0.86, 0.94, 1.0, 1.0},
    };
    // These rows already depend on the noise step, so `strength` has no part in them. Step 0 has
    // an empty row of zeros, which keeps the pixels as they were.
    return kLevels[NoiseStep(job.m_Values.m_dLuma)];
}

BlendNR::BlendNR(const DevelopJob& job, const Zt7Stage2BProcParams& params)
    : m_fLevelScale(16384 / job.GetSaturationLevel()),
      m_Amounts(GetBlendAmounts(job, params).data(), kLevelSteps, static_cast<int32_t>(std::size(kLevelSteps)), 16384) {
    if (!m_Amounts.IsAvailable()) throw std::bad_alloc();
}

Float8 BlendNR::Blend(Float8 own, Float8 filtered) const {
    // Looked up by the filtered value, which varies less with noise than the pixel's own.
    const Float8 part = Min8(Max8(m_Amounts.At(filtered * m_fLevelScale), Float8{}), AllFloat8(1));
    return own * (1 - part) + filtered * part;
}

void BlueDenoising::CleanTile(const BlueTile& tile, const FRect& filtered, const FRect& place, BlueFilter::Work& work,
                              float* clean) const {
    const int cols = place.GetCols(), rows = place.GetRows();
    FRect area(std::max(filtered.GetLeft() - place.GetLeft(), 0), std::max(filtered.GetTop() - place.GetTop(), 0),
               std::min(filtered.GetRight() - place.GetLeft(), cols),
               std::min(filtered.GetBottom() - place.GetTop(), rows));
    // An area can be empty in its columns alone; its rows would then still count as inside below
    // and copy with bounds that don't fit the tile.
    if (area.IsEmpty()) area = FRect();
    m_Filter.Filter(tile, area, work, clean);
    for (int y = 0; y < rows; ++y) {
        const float* own = tile.Row(y);
        float* row = clean + y * BlueTile::kCols;
        const bool inside = y >= area.GetTop() && y < area.GetBottom();
        // Has to follow the filter, which writes whole eights and so spills over the area's sides.
        // Pixels outside get their own value, and blending that with itself changes nothing but
        // perhaps the last bit.
        std::copy(own, own + (inside ? area.GetLeft() : cols), row);
        if (inside) std::copy(own + area.GetRight(), own + cols, row + area.GetRight());
        // Goes in whole eights as well: 13 columns touch 16 pixels, so both rows need room behind
        // their end.
        for (int x = 0; x < cols; x += 8)
            StoreFloat8(row + x, m_Blending.Blend(LoadFloat8(own + x), LoadFloat8(row + x)));
    }
}
