/*
 * Gathers the parameters of two stages, the output matrices and the gains for a quick display, and
 * corrects gains so that they keep a picture's brightness. GetParamForQuickDis derives each stage
 * from the capture's parameters first and then sets single fields from the settings.
 * AdjustGrayBalanceGainsStage4QD measures a picture and scales the gains in place.
 */
#include "Library/lib_PixelProc2/Src/Parameters/QuickDisplayParams.h"

#include <atomic>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

QuickDisplayParams GetParamForQuickDis(const QuickDisplaySettings& settings,
                                       const FPixelProc2::ProcessingParams& capture, const FCamdata& data,
                                       PrepareCACorrection prepareCA) {
    QuickDisplayParams params;
    FDebugPrintf(
        "************************* priProcessZt7Stage1 paramter set ****************************************\n");
    params.m_usWBDeveloped = GetWBDevelopedFromCamfile(settings.m_usWBName, data);
    params.m_usWBShooting = GetWBShootingFromCamfile(data);
    // A small picture needs no extra noise reduction.
    const ImageScore score = CalculatedImgSore(data, settings.m_usFrames, true, capture.m_NoiseParams.m_fNoiseScaling);
    // stage1 refers into params, so the lines below fill the result itself. They have to follow
    // this assignment, which overwrites the whole struct.
    Zt7Stage1ProcParams& stage1 = params.m_Stage1 = Stage1ParamsOf(capture, score);
    SetParameterStage1(stage1, score, 1, settings.m_bComposed, {}, FColorFloat(1));
    stage1.m_uiSensorCode = settings.m_uiCameraType;
    stage1.m_bReducedRes = settings.m_bReducedRes;
    stage1.m_pCancel = settings.m_pCancel;

    FDebugPrintf(
        "************************* priProcessZt7Stage2 paramter set ****************************************\n");
    // A copy, so capture's matrix stays untouched whatever the next call does, and stage 2 gets
    // the matrix as that call leaves it.
    FColorMatrix colors = capture.m_mtxWBColorCorrection;
    params.m_dContrastCompensation = GetColorModeContrastCompensation(colors, settings.m_usColorModeName, data);
    const FColorFloat colorDQ = GetFColorFloatFromCamfile("ColorDQCamRGB", data);
    FDebugPrintf("About to call Denoise: colorDQ from camfile is = %g %g %g\n", colorDQ.r, colorDQ.g, colorDQ.b);
    Zt7Stage2ProcParams& stage2 = params.m_Stage2 = Stage2ParamsOf(capture, colors, settings.m_bComposed);
    stage2.m_bQuickDisplay = true;
    stage2.m_bReducedRes = settings.m_bReducedRes;
    stage2.m_bLoupe = settings.m_bLoupe;
    stage2.m_bZoom = settings.m_bZoom;
    stage2.m_szImage = settings.m_szImage;
    // A composed picture gets no highlight blending, whatever the settings ask for.
    stage2.m_fHighlightBlend = settings.m_bComposed ? 0 : settings.m_fHighlightBlend;
    stage2.m_bMonochrome = settings.m_bMonochrome;
    stage2.m_cfColorMixing = FColorFloat32(settings.m_cfColorMixing);
    stage2.m_rcActiveArea = settings.m_rcActiveArea;
    stage2.m_CACorrection = SetCAParameter(data, settings.m_CA, settings.m_Lens, settings.m_bMonochrome, prepareCA);
    // A reduction of 0 counts as 1.
    stage2.m_uiFrames = settings.m_uiReduction > 1 ? settings.m_uiReduction : 1;
    stage2.m_uiCameraType = settings.m_uiCameraType;
    stage2.m_pCancel = settings.m_pCancel;

    params.m_Matrices = GetOutputMatrices(settings.m_dSaturation, settings.m_uiSourceSpace, settings.m_uiTargetSpace,
                                          settings.m_bComposed);
    params.m_cfOutputGains = GetOutputGains(settings.m_cfColorAdjust, settings.m_bMonochrome, settings.m_bComposed);
    return params;
}

// Scales the gains by the luminance before over that after, both taken from the mean colour: if
// 1000 would become 1250, they are multiplied by 0.8. Their proportions to each other stay.
template <class Pixel>
static void KeepBrightness(const FPixmapTemplate<Pixel>& image, FColorFloat32& gains) {
    if (gains == FColorFloat32(1)) return;
    // Each band counts in its own variables and adds to these once, so threads don't contend for
    // every pixel. The mean below relies on all bands having ended when ForRowBands returns.
    std::atomic<int64_t> r = 0, g = 0, b = 0;
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        // 64 bits, since a 32-bit int would overflow after 32,768 pixels of 65,535.
        int64_t red = 0, green = 0, blue = 0;
        for (int y = first; y <= last; ++y) {
            const Pixel* row = image.GetRowPtr(y);
            for (int x = 0; x < image.GetCols(); ++x) red += row[x].r, green += row[x].g, blue += row[x].b;
        }
        r += red, g += green, b += blue;
    });
    // Turned into double before multiplying, so rows times columns can't overflow an int.
    const double count = static_cast<double>(image.GetRows()) * image.GetCols();
    const FColorFloat mean =
        FColorFloat(static_cast<double>(r), static_cast<double>(g), static_cast<double>(b)) / count;
    const float before = static_cast<float>(mean.Luminance());
    const float after = static_cast<float>((gains * mean).Luminance());
    // A black picture has a luminance of 0 here; its gains stay as they are instead of being
    // divided by it.
    if (after > 0) gains *= before / after;
}

// The template is static and can't be called from other translation units; these overloads offer
// it for two pixel types.
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}
