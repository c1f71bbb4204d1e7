#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"

#include <algorithm>
#include <array>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Percentiles.h"

using namespace FPixelProc2;

namespace {

constexpr std::array<float, 80> kShares = [] {
    std::array<float, 80> shares = {};
    for (size_t i = 0; i < shares.size(); ++i) shares[i] = static_cast<float>(static_cast<double>(i + 1) * 0.0125);
    return shares;
}();

FRect Inside(const FPixmap& image, const FRect& area) {
    return {std::max(area.GetLeft(), 0), std::max(area.GetTop(), 0), std::min(area.GetRight(), image.GetCols()),
            std::min(area.GetBottom(), image.GetRows())};
}

}  // namespace

AutoAdjustValues SetUpAutoAdjustParamsSingleshot(const FPixmapTemplate<FPixelClass48RGB>& image,
                                                 const Zt7StageAutoProcParams& params) {
    const FRect area = Inside(image, params.m_rcAnalysis);
    AutoAdjustValues values = CalculateAutoAdjustValuesZt7(CalcHist(image, area, kShares), image, area, {});
    // Of the colour mode's contrast, saturation and sharpness the first two are measured.
    if (!params.m_bNoTable) values.m_dSharpness = params.m_pTable[3 * params.m_iTableRow + 2];
    return values;
}

AutoAdjustValues SetUpAutoAdjustParamsCompose(const FPixmapTemplate<FPixelClass48RGB>& image,
                                              const Zt7StageAutoProcParams& params, ComposedTones& tones) {
    const FRect area = Inside(image, params.m_rcAnalysis);
    const FRect inner(area.GetLeft() + 1, area.GetTop() + 1, area.GetRight() - 1, area.GetBottom() - 1);
    const FColorFloat32 mean(CalculateImageMean(image, area, params.m_bNoTable));
    return CalculateAutoAdjustValuesDRX(CalcHist(image, inner, kShares), mean, tones);
}
