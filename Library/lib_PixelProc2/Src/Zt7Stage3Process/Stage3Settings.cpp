#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Params = Zt7Stage3ProcParams;

bool IsNoisy(const Params& params) { return params.m_fISOGain >= 8; }

// Binning has drawn the picture together towards the corner of what the sensor sees.
FRect BinnedActiveImage(const Params& params) {
    const FRect& active = params.rActiveImage;
    const auto binning = static_cast<float>(params.m_uiISOReduction);
    auto binned = [binning](int length) { return static_cast<int>(static_cast<float>(length) / binning); };
    const int x0 = params.m_rcZoomRect.GetLeft(), y0 = params.m_rcZoomRect.GetTop();
    const int left = x0 + binned(active.GetLeft() - x0), top = y0 + binned(active.GetTop() - y0);
    return {left, top, left + binned(active.GetCols()), top + binned(active.GetRows())};
}

}  // namespace

FRect ActiveImageOf(const Params& params) {
    const bool binned = params.m_uiISOReduction >= 2 && !IsWindow(params) && !params.m_bReducedRes;
    return binned ? BinnedActiveImage(params) : params.rActiveImage;
}

std::vector<LCEData> LocalContrastOf(const Params& params, const FRect& active) {
    LCEData settings;
    settings.m_rcActiveImage = active;
    settings.m_rcImageArea = params.m_rcImageArea;
    settings.m_bWindow = IsWindow(params);
    settings.m_eImageSize = params.m_eImageSize;
    settings.m_usPictureStyle = params.m_usColorMode;
    settings.m_iLevel = params.m_iResidualLevel;
    settings.m_fScaleRatio = params.m_fISOGain;
    settings.m_bBnW = params.m_bBnW;
    settings.m_bComposed = params.m_bComposed;
    settings.m_fSaturationLevel = params.m_fSatThreshold;
    settings.m_pCancel = params.m_pCancel;
    const bool noisy = IsNoisy(params);
    if (!noisy && params.m_iResidualLevel >= 0) return {settings};

    // Noise would stand out on the finest scales, and the wavelet only raises contrast: two means of the surroundings
    // instead, a wide one and a narrow one.
    settings.m_dSharpness = params.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fCoring = 3.3333333f;
    settings.m_fRatioLimit = 0.1f;
    settings.m_fDetailLimit = 20;
    const bool low = params.m_eImageSize == IMAGE_SIZE_LOW;
    const float level = static_cast<float>(params.m_iResidualLevel) / 3;
    LCEData narrow = settings;
    settings.m_Kernel.assign(low ? 7 : 15, 1);
    settings.m_fAmount = 0.2f * level;
    narrow.m_Kernel.assign(low ? 5 : 7, 1);
    narrow.m_fAmount = level * (noisy && params.m_uiISOReduction < 2 ? 0.1f : 0.25f);
    return {settings, narrow};
}

SharpData SharpeningOf(Params params) {
    if (!params.m_bBnW) params.m_dDefaultSharpness = 1;
    if (params.m_usColorMode == "Portrait" || (IsNoisy(params) && params.m_uiISOReduction <= 1 && !params.m_bBnW))
        params.m_dDefaultSharpness = 0.5;
    SharpData settings;
    settings.m_uiReduction = params.m_uiISOReduction;
    settings.m_dSharpness = params.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fISOGain = params.m_fISOGain;
    settings.m_fColorAmount = params.m_bBnW ? 0 : ColorSharpenAmount(params);
    settings.m_eImageSize = params.m_eImageSize;
    settings.m_bBnW = params.m_bBnW;
    settings.m_bHalfStrength = params.m_bComposed;
    settings.m_uiLevel = static_cast<uint32_t>(std::max(params.m_iResidualLevel, 0));
    return settings;
}

bool IsCancelled(const Params& params) {
    if (!params.m_pCancel || !*params.m_pCancel) return false;
    FDebugPrintf("Zt7 Stage 3 Main(): Cancelled \n");
    return true;
}
