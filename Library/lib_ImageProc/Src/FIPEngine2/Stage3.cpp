#include <algorithm>
#include <cstdlib>

#include "Library/lib_ImageProc/Src/FIPEngine2/CPUMarker.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageRecords.h"
#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// Where the picture, or the crop that is asked for, lies in the frame. The crop of a turned picture comes with rows and
// columns exchanged. One that reaches out of the picture is moved into it.
FRect PictureOf(const RequestSettings& settings, const WorkGeometry& geometry) {
    if (settings.m_bReducedImageProc) return geometry.m_bTrimGrown ? geometry.m_rcTrim : geometry.m_rcReducedActive;
    const FRect& active = geometry.m_rcActive;
    FRect crop = geometry.m_rcTrim;
    if (settings.m_uiRotate % 180 != 0) crop = {crop.GetTop(), crop.GetLeft(), crop.GetBottom(), crop.GetRight()};
    const int restCols = active.GetCols() - crop.GetCols(), restRows = active.GetRows() - crop.GetRows();
    if (crop.IsEmpty() || restCols < 0 || restRows < 0) return active;
    const int left = active.GetLeft() + std::clamp(crop.GetLeft(), 0, restCols);
    const int top = active.GetTop() + std::clamp(crop.GetTop(), 0, restRows);
    return {left, top, left + crop.GetCols(), top + crop.GetRows()};
}

void SetGeometry(const FIPERequest& request, Zt7Stage3ProcParams& params) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const WorkGeometry& geometry = job.m_Geometry;
    const bool turned = settings.m_uiRotate % 180 != 0;
    params.m_iRotation = settings.m_uiRotate;
    params.crop = geometry.m_rcCut;
    params.m_rcZoomRect = geometry.m_rcActive;
    params.m_rcWindowArea = geometry.m_rcWindow;
    params.m_rcArea = geometry.m_rcLoupeMargin;
    if (settings.m_bZoom || settings.m_bLoupeReq) {
        // The window is all that there is.
        const FSize window = SizeOf(geometry.m_rcWindow);
        params.m_rcImageArea = params.rActiveImage = Whole(window);
        const int d = geometry.m_iZoomDivisor;
        const FSize size(window.GetCols() / d, window.GetRows() / d);
        params.m_szOutSize = params.m_szExpectedImageSize = turned ? Swapped(size) : size;
        return;
    }
    params.m_rcImageArea = settings.m_bReducedImageProc ? geometry.m_rcReducedKeep : geometry.m_rcKeep;
    params.rActiveImage = PictureOf(settings, geometry);
    params.m_szOutSize = geometry.IsEnlarged() ? SizeOf(geometry.m_rcCut) : geometry.m_szOutput;
    params.m_szExpectedImageSize = turned ? Swapped(params.m_szOutSize) : params.m_szOutSize;
    params.m_dScaleX = static_cast<double>(params.m_rcImageArea.GetCols()) / geometry.m_rcKeep.GetCols();
    params.m_dScaleY = static_cast<double>(params.m_rcImageArea.GetRows()) / geometry.m_rcKeep.GetRows();
}

// The number at the end of the text that identifies the picture; 0 without one.
uint32_t MonoVariantOf(const RequestSettings& settings) {
    const std::string text = settings.m_usParamText.GetASCIIString();
    return static_cast<uint32_t>(std::strtol(text.c_str() + (text.size() > 5 ? text.size() - 5 : 0), nullptr, 10));
}

}  // namespace

Zt7Stage3ProcParams Stage3RecordOf(const FIPERequest& request) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const StageValues& values = job.m_Values;
    Zt7Stage3ProcParams params;
    params.m_pWork = request.m_Scratch.m_pStart;
    params.m_uiWorkFree = request.m_Scratch.m_ullFree;
    SetGeometry(request, params);
    params.m_eImageSize = settings.m_eImageSize;
    params.m_usColorMode = settings.m_usColorModeName;
    params.m_dSharpness = values.m_dSharpness;
    params.m_fISOGain = job.m_Capture.m_fISOGain;
    params.m_bBnW = settings.m_bBnW;
    params.m_bComposed = job.m_Settings.m_bComposed;
    params.m_bGrain = values.m_bGrain;
    params.m_dGrainSize = values.m_dGrainSize;
    params.m_dGrainSoftness = values.m_dGrainSoftness;
    params.m_bReducedRes = settings.m_bReducedImageProc;
    params.m_bZoom = settings.m_bZoom;
    params.m_bLoupe = settings.m_bLoupeReq;
    if (const uint32_t variant = settings.m_bBnW ? MonoVariantOf(settings) : 0) params.m_uiMonoVariant = variant;
    params.m_cfColorMixing = values.m_cfMix;
    params.m_uiISOReduction = job.m_Geometry.m_uiISOReduction;
    params.m_iResidualLevel = ResidualStep(values.m_dResidual);
    params.m_pCancel = job.m_pCancel;
    params.m_fSatThreshold = job.GetSaturationLevel();
    return params;
}

void priProcessZt7Stage3(FIPERequestZt7Stage3& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage3 ****************************************\n");
    if (job.IsCancelled()) return;
    FHiResTimer timer;
    timer.Start();
    FPixmapTemplate<FPixelClass48RGB>& image = *request.m_pStage2BImage;
    if (job.m_Settings.m_bBnW) XDoColorMixing(image, job.m_Values.m_cfMix);
    {
        const CPUMarker marker(request, "orange");
        Zt7Stage3Main(*request.m_pOutImage, image, *request.m_pRtnxImage, *request.m_pOutImageRtnx,
                      *request.m_pStage2ImageL, Stage3RecordOf(request));
    }
    FDebugPrintf("Actual engine stage3 time: %f\n", timer.Elapsed());
}
