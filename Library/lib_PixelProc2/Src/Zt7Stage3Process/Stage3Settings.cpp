#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

bool IsNoisy(const DevelopJob& job) { return job.m_Capture.m_fISOGain >= 8; }

// The frame that is developed, of which a window is a part. A preview has a smaller one.
const FRect& FrameOf(const DevelopJob& job) {
    return job.m_Settings.m_bReducedImageProc ? job.m_Geometry.m_rcReducedKeep : job.m_Geometry.m_rcKeep;
}

// Where the picture, or the crop that is asked for, lies on the sensor. The crop of a turned picture comes with rows
// and columns exchanged. One that reaches out of the picture is moved into it.
FRect PictureOf(const DevelopJob& job) {
    const FRect& active = job.m_Geometry.m_rcActive;
    FRect crop = job.m_Geometry.m_rcTrim;
    if (job.m_Settings.m_uiRotate % 180 != 0) crop = {crop.GetTop(), crop.GetLeft(), crop.GetBottom(), crop.GetRight()};
    const int restCols = active.GetCols() - crop.GetCols(), restRows = active.GetRows() - crop.GetRows();
    if (crop.IsEmpty() || restCols < 0 || restRows < 0) return active;
    const int left = active.GetLeft() + std::clamp(crop.GetLeft(), 0, restCols);
    const int top = active.GetTop() + std::clamp(crop.GetTop(), 0, restRows);
    return {left, top, left + crop.GetCols(), top + crop.GetRows()};
}

// High ISO has drawn the picture together towards the corner of what the sensor sees.
FRect Binned(const FRect& picture, const WorkGeometry& geometry) {
    const auto binning = static_cast<float>(geometry.m_uiISOReduction);
    auto shrunk = [binning](int length) { return static_cast<int>(static_cast<float>(length) / binning); };
    const int x0 = geometry.m_rcActive.GetLeft(), y0 = geometry.m_rcActive.GetTop();
    const int left = x0 + shrunk(picture.GetLeft() - x0), top = y0 + shrunk(picture.GetTop() - y0);
    return {left, top, left + shrunk(picture.GetCols()), top + shrunk(picture.GetRows())};
}

// A window is all that there is in the working image.
FRect ActiveImageOf(const DevelopJob& job) {
    const WorkGeometry& geometry = job.m_Geometry;
    if (job.m_Settings.IsWindow()) return Whole(SizeOf(geometry.m_rcWindow));
    if (job.m_Settings.m_bReducedImageProc)
        return geometry.m_bTrimGrown ? geometry.m_rcTrim : geometry.m_rcReducedActive;
    const FRect picture = PictureOf(job);
    return geometry.m_uiISOReduction >= 2 ? Binned(picture, geometry) : picture;
}

// The number at the end of the text that identifies the picture; 0 without one.
uint32_t MonoVariantOf(const RequestSettings& settings) {
    const std::string text = settings.m_usParamText.GetASCIIString();
    return static_cast<uint32_t>(std::strtol(text.c_str() + (text.size() > 5 ? text.size() - 5 : 0), nullptr, 10));
}

}  // namespace

Zt7Stage3ProcParams Stage3ParamsOf(const DevelopJob& job) {
    const RequestSettings& settings = job.m_Settings;
    const WorkGeometry& geometry = job.m_Geometry;
    Zt7Stage3ProcParams params;
    params.rActiveImage = ActiveImageOf(job);
    params.m_szOutSize = settings.m_bZoom || geometry.IsEnlarged() ? SizeOf(geometry.m_rcCut) : geometry.m_szOutput;
    const bool swapped = settings.m_uiRotate % 180 != 0 && !settings.m_bZoom;
    params.m_szExpectedImageSize = swapped ? Swapped(params.m_szOutSize) : params.m_szOutSize;
    const FRect &frame = FrameOf(job), &sensor = geometry.m_rcKeep;
    params.m_dScaleX = static_cast<double>(frame.GetCols()) / sensor.GetCols();
    params.m_dScaleY = static_cast<double>(frame.GetRows()) / sensor.GetRows();
    params.m_iResidualLevel = ResidualStep(job.m_Values.m_dResidual);
    if (const uint32_t variant = settings.m_bBnW ? MonoVariantOf(settings) : 0) params.m_uiMonoVariant = variant;
    return params;
}

std::vector<LCEData> LocalContrastOf(const DevelopJob& job, const Zt7Stage3ProcParams& params) {
    LCEData settings;
    settings.m_rcActiveImage = params.rActiveImage;
    settings.m_rcImageArea = FrameOf(job);
    settings.m_bWindow = job.m_Settings.IsWindow();
    settings.m_eImageSize = job.m_Settings.m_eImageSize;
    settings.m_usPictureStyle = job.m_Settings.m_usColorModeName;
    settings.m_iLevel = params.m_iResidualLevel;
    settings.m_fScaleRatio = job.m_Capture.m_fISOGain;
    settings.m_bBnW = job.m_Settings.m_bBnW;
    settings.m_bComposed = job.m_Settings.m_bComposed;
    settings.m_fSaturationLevel = job.GetSaturationLevel();
    settings.m_pCancel = job.m_pCancel;
    const bool noisy = IsNoisy(job);
    if (!noisy && params.m_iResidualLevel >= 0) return {settings};

    // Noise would stand out on the finest scales, and the wavelet only raises contrast: two means of the surroundings
    // instead, a wide one and a narrow one.
    settings.m_dSharpness = job.m_Values.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fCoring = 3.3333333f;
    settings.m_fRatioLimit = 0.1f;
    settings.m_fDetailLimit = 20;
    const bool low = job.m_Settings.IsLow();
    const float level = static_cast<float>(params.m_iResidualLevel) / 3;
    LCEData narrow = settings;
    settings.m_Kernel.assign(low ? 7 : 15, 1);
    settings.m_fAmount = 0.2f * level;
    narrow.m_Kernel.assign(low ? 5 : 7, 1);
    narrow.m_fAmount = level * (noisy && job.m_Geometry.m_uiISOReduction < 2 ? 0.1f : 0.25f);
    return {settings, narrow};
}

SharpData SharpeningOf(const DevelopJob& job, const Zt7Stage3ProcParams& params) {
    SharpData settings;
    settings.m_uiISOReduction = job.m_Geometry.m_uiISOReduction;
    settings.m_dSharpness = job.m_Values.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fISOGain = job.m_Capture.m_fISOGain;
    settings.m_eImageSize = job.m_Settings.m_eImageSize;
    settings.m_bBnW = job.m_Settings.m_bBnW;
    settings.m_bComposed = job.m_Settings.m_bComposed;
    settings.m_uiLevel = static_cast<uint32_t>(std::max(params.m_iResidualLevel, 0));
    if (!settings.m_bBnW) {
        const bool soft =
            job.m_Settings.m_usColorModeName == "Portrait" || (IsNoisy(job) && settings.m_uiISOReduction < 2);
        settings.m_fColorAmount = ColorSharpenAmount(settings, soft ? 0.5 : 1);
    }
    return settings;
}

bool IsStage3Cancelled(const DevelopJob& job) {
    if (!job.IsCancelled()) return false;
    FDebugPrintf("Zt7 Stage 3 Main(): Cancelled \n");
    return true;
}
