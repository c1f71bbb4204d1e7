/*
 * Measures a small picture and turns it into slider values. The analysed area is cut to the
 * picture, its brightnesses are reduced to 80 percentiles, and these go to one of two
 * calculations, for a single or a composed picture. Both ways end in the same limits; only the
 * composed one writes the tones.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"

#include <algorithm>
#include <array>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Percentiles.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;

// From 0.0125 to 1 in 80 equal steps, so that entry i stands for the share (i + 1) / 80. The
// calculation for composed pictures relies on this count and order.
constexpr std::array<float, 80> kShares = [] {
    std::array<float, 80> shares = {};
    for (size_t i = 0; i < shares.size(); ++i) shares[i] = static_cast<float>(static_cast<double>(i + 1) * 0.0125);
    return shares;
}();

// Right and bottom are exclusive, so they may equal the picture's size.
FRect Inside(const FPixmap& image, const FRect& area) {
    return {std::max(area.GetLeft(), 0), std::max(area.GetTop(), 0), std::min(area.GetRight(), image.GetCols()),
            std::min(area.GetBottom(), image.GetRows())};
}

// The point counts from the corner of the area, so that part is passed as if it were a whole
// picture. The caller has to check that there is a point. Its vertical offset goes first.
FColorFloat MeanAroundPoint(const Image& image, const FRect& area, const Zt7StageAutoProcParams& params) {
    return CalculateImageMeanLocal(PartOf(image, area), Whole(SizeOf(area)), params.m_Point->m_fY, params.m_Point->m_fX,
                                   params.m_iReach, params.m_bBnW);
}

// Of what a colour mode adds to contrast, saturation and sharpness, the first two are measured instead.
double SharpnessOf(const FUnicodeStr& colorMode) {
    constexpr struct {
        const char* mode;
        double sharpness;
    } kModes[] = {{"Landscape", 0.5}, {"ForestGreen", 0.5}, {"SunsetRed", 0.5}, {"Neutral", -1},
                  {"Portrait", -0.5}, {"LCBlue", 0.5},      {"LCYellow", 0.5},  {"Cinema", 0.5}};
    // A mode that isn't in the table answers 0.
    const auto* found = std::ranges::find_if(kModes, [&](const auto& row) { return colorMode == row.mode; });
    return found == std::end(kModes) ? 0 : found->sharpness;
}

AutoAdjustValues SetUpAutoAdjustParamsSingleshot(const Image& image, const Zt7StageAutoProcParams& params) {
    const FRect area = Inside(image, params.m_rcAnalysis);
    // Stays empty without a picked point; the calculation then measures the brightness itself.
    std::optional<float> brightness;
    if (params.m_Point) {
        const FColorFloat color = MeanAroundPoint(image, area, params);
        // The brightest channel, as in the measurement that this replaces.
        brightness = static_cast<float>(std::max({color.r, color.g, color.b}));
    }
    AutoAdjustValues values = CalculateAutoAdjustValuesZt7(CalcHist(image, area, kShares), image, area, brightness);
    // Without colour the sharpness keeps its default of 0.
    if (!params.m_bBnW) values.m_dSharpness = SharpnessOf(params.m_usColorMode);
    return values;
}

AutoAdjustValues SetUpAutoAdjustParamsCompose(const Image& image, const Zt7StageAutoProcParams& params,
                                              ComposedTones& tones) {
    const FRect area = Inside(image, params.m_rcAnalysis);
    // The percentiles leave out one pixel along each edge, while the mean covers the whole area.
    const FRect inner(area.GetLeft() + 1, area.GetTop() + 1, area.GetRight() - 1, area.GetBottom() - 1);
    const FColorFloat mean =
        params.m_Point ? MeanAroundPoint(image, area, params) : CalculateImageMean(image, area, params.m_bBnW);
    AutoAdjustValues values = CalculateAutoAdjustValuesDRX(CalcHist(image, inner, kShares), FColorFloat32(mean), tones);
    // Scaled only now: highlight and shadow were derived from the exposure before this. The limits
    // come later, so 1.6 becomes 2.4 and then 2.
    values.m_dExposure *= 1.5;
    values.m_dContrast /= 2;
    return values;
}

}  // namespace

int GetMeasuringDivisor(const DevelopJob& job) {
    // A zoom goes first, whatever the other settings say.
    return job.m_Settings.m_bZoom ? job.m_Geometry.m_iZoomDivisor : job.m_Settings.IsLow() ? 4 : 8;
}

AutoAdjustValues SetUpAutoAdjustParams(const Image& image, const Zt7StageAutoProcParams& params, ComposedTones& tones) {
    AutoAdjustValues values = params.m_bComposed ? SetUpAutoAdjustParamsCompose(image, params, tones)
                                                 : SetUpAutoAdjustParamsSingleshot(image, params);
    // Sharpness isn't in the list; its table stays within -1 to 0.5.
    for (double* value : {&values.m_dExposure, &values.m_dContrast, &values.m_dHighlight, &values.m_dShadow,
                          &values.m_dSaturation, &values.m_dFillLight}) {
        *value = Limit(*value, -2.0, 2.0);
    }
    FDebugPrintf("Auto calculation Param: Exp = %g Con = %g Hil = %g Shd = %g FL = %g\n", values.m_dExposure,
                 values.m_dContrast, values.m_dHighlight, values.m_dShadow, values.m_dFillLight);
    return values;
}
