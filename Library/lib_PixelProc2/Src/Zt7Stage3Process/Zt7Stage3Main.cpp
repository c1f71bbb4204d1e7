#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;
using Map = FPixmapTemplate<FPixelClass16SMono>;
using Params = Zt7Stage3ProcParams;

constexpr char kShortage[] = "Zt7 Stage 3 Main(): the work memory is too small\n";
constexpr int kMargin = 4;  // what scaling reads beside the part that it cuts out

bool IsCancelled(const Params& params) {
    if (!params.m_pCancel || !*params.m_pCancel) return false;
    FDebugPrintf("Zt7 Stage 3 Main(): Cancelled \n");
    return true;
}

bool IsWindow(const Params& params) { return params.m_bZoom || params.m_bLoupe; }
bool IsNoisy(const Params& params) { return params.m_fISOGain >= 8; }

// Binning has drawn the picture together towards the corner of what the sensor sees. Where the active image begins at
// that corner in one direction, its shape tells which side stays.
FRect BinnedActiveImage(const Params& params) {
    const FRect& active = params.rActiveImage;
    const auto binning = static_cast<float>(params.m_uiFrameCount);
    auto binned = [binning](int length) { return static_cast<int>(static_cast<float>(length) / binning); };
    const int x0 = params.m_rcZoomRect.GetLeft(), y0 = params.m_rcZoomRect.GetTop();
    int left = x0 + binned(active.GetLeft() - x0), top = y0 + binned(active.GetTop() - y0);
    if (active.GetLeft() == x0 || active.GetTop() == y0) {
        const float shape = static_cast<float>(active.GetCols()) / static_cast<float>(active.GetRows());
        if (shape > 1.49) left = active.GetLeft();
        if (shape <= 1.77) top = active.GetTop();
    }
    return {left, top, left + binned(active.GetCols()), top + binned(active.GetRows())};
}

FRect Grown(const FRect& rect, int margin) {
    return {rect.GetLeft() - margin, rect.GetTop() - margin, rect.GetRight() + margin, rect.GetBottom() + margin};
}

void EnhanceLocalContrast(const Image& image, const FRect& active, const Params& params, MEM_INFO& memory) {
    LCEData settings;
    settings.m_rcActiveImage = active;
    settings.m_rcImageArea = params.m_rcImageArea;
    settings.m_bWindow = IsWindow(params);
    settings.m_usImageSize = params.m_usImageSize;
    settings.m_usPictureStyle = params.m_usColorMode;
    settings.m_iLevel = params.m_iResidualLevel;
    settings.m_fScaleRatio = params.m_fISOGain;
    settings.m_bMonochrome = params.m_bMonochrome;
    settings.m_bMultiFrame = params.m_bMXD;
    settings.m_fSaturationLevel = params.m_fSatThreshold;
    settings.m_pCancel = params.m_pCancel;
    FHiResTimer timer;
    timer.Start();
    if (!IsNoisy(params)) {
        FPixelProc2::Zt7LCE_DWT(image, settings, memory);
        FDebugPrintf("LCE L*a*b* Time: %gs\n", timer.Elapsed());
        return;
    }

    // Noise would stand out on the finest scales: two means of the surroundings instead, a wide one and a narrow one.
    settings.m_dSharpness = params.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fCoring = 3.3333333f;
    settings.m_fRatioLimit = 0.1f;
    settings.m_fDetailLimit = 20;
    const bool low = params.m_usImageSize.Contains("LOW");
    const float level = static_cast<float>(params.m_iResidualLevel) / 3;
    // The filter leaves edges out, so it gets some of the surroundings too. A binned picture fills only part of the
    // map.
    const FRect grown = Grown(active, 16);
    const int left = std::max(grown.GetLeft(), 0), top = std::max(grown.GetTop(), 0);
    const Image part(image.PixelAt(left, top), std::min(grown.GetRight(), image.GetCols()) - left,
                     std::min(grown.GetBottom(), image.GetRows()) - top, image.GetBytesPerLine());
    settings.m_Kernel.assign(low ? 7 : 15, 1);
    settings.m_fAmount = 0.2f * level;
    FPixelProc2::Zt7LCE(part, settings, memory);
    settings.m_Kernel.assign(low ? 5 : 7, 1);
    settings.m_fAmount = level * (params.m_uiFrameCount < 2 ? 0.1f : 0.25f);
    FPixelProc2::Zt7LCE(part, settings, memory);
    FDebugPrintf("LCE Average Time: %gs\n", timer.Elapsed());
}

SharpData SharpeningOf(Params params) {
    if (!params.m_bMonochrome) params.m_dDefaultSharpness = 1;
    if (params.m_usColorMode == "Portrait" || (IsNoisy(params) && params.m_uiFrameCount <= 1 && !params.m_bMonochrome))
        params.m_dDefaultSharpness = 0.5;
    SharpData settings;
    settings.m_uiReduction = params.m_uiFrameCount;
    settings.m_dSharpness = params.m_dSharpness;
    settings.m_dScaleX = params.m_dScaleX;
    settings.m_dScaleY = params.m_dScaleY;
    settings.m_fISOGain = params.m_fISOGain;
    settings.m_fColorAmount = params.m_bMonochrome ? 0 : ColorSharpenAmount(params);
    settings.m_usImageSize = params.m_usImageSize;
    settings.m_bMonochrome = params.m_bMonochrome;
    settings.m_bHalfStrength = params.m_bMXD;
    settings.m_uiLevel = static_cast<uint32_t>(params.m_iResidualLevel);
    return settings;
}

// `corner` is where the picture begins in the working image.
void PutGrain(const Image& image, FPoint corner, const Params& params, uint32_t seed) {
    if (!params.m_bGrain) return RemoveGrains(image);
    const FRect& place = IsWindow(params) ? params.m_rcWindowArea : params.m_rcImageArea;
    InsertGrains(image, {place.GetLeft() + corner.GetX(), place.GetTop() + corner.GetY()}, params.m_dGrainSize,
                 params.m_dGrainSoftness, seed);
}

void LogCut(const Image& image, const Image& output, const FRect& active, const Params& params) {
    const FRect& crop = params.crop;
    FDebugPrintf("CropSizeRotateZt6() Params:\n");
    FDebugPrintf("[inRows inCols]: [%d %d]\n", image.GetRows(), image.GetCols());
    FDebugPrintf("[outRows outCols]: [%d %d]\n", output.GetRows(), output.GetCols());
    FDebugPrintf("stData.m_szOutSize: [Rows Cols]: [%d %d]\n", params.m_szOutSize.GetRows(),
                 params.m_szOutSize.GetCols());
    FDebugPrintf("stData.m_szExpectedImageSize: [Rows Cols]: [%d %d]\n", params.m_szExpectedImageSize.GetRows(),
                 params.m_szExpectedImageSize.GetCols());
    FDebugPrintf("rActiveImage: [Top Bottom Left Right]: [%d %d %d %d]\n", active.GetTop(), active.GetBottom(),
                 active.GetLeft(), active.GetRight());
    FDebugPrintf("stData.crop: [Top Bottom Left Right]: [%d %d %d %d]\n", crop.GetTop(), crop.GetBottom(),
                 crop.GetLeft(), crop.GetRight());
    FDebugPrintf("stData.m_iRotation: %d\n", params.m_iRotation);
}

// Sharpens the picture on its way to the output, and puts grain into black-and-white ones.
void SharpenAndCut(const Image& image, const Map& sharpL, const FRect& active, const Params& params, MEM_INFO& memory,
                   Image output) {
    const SharpData sharpening = SharpeningOf(params);
    const auto rotation = static_cast<uint32_t>(params.m_iRotation);
    const bool turned = rotation % 180 != 0;
    const FSize& size = params.m_szOutSize;
    const bool sizeKept = active.GetCols() == (turned ? size.GetRows() : size.GetCols()) &&
                          active.GetRows() == (turned ? size.GetCols() : size.GetRows());
    if (sizeKept && rotation == 0 && !params.m_bLoupe && !params.m_bMonochrome) {
        FRect part = params.crop;
        part.OffsetRect(active.GetLeft(), active.GetTop());
        return SharpenZt7(image, sharpL, sharpening, part, output);
    }

    Scratch scratch(memory);
    const FRect part = Grown(active, kMargin);
    const Image sharp = scratch.CarveMap<FPixelClass48RGB>(part.GetCols(), part.GetRows(), kShortage);
    SharpenZt7(image, sharpL, sharpening, part, sharp);
    if (IsCancelled(params)) return;

    const uint32_t seed = 7 * (rotation / 90);
    const bool grainFirst = (sizeKept || IsWindow(params)) && !params.m_bReducedRes;
    if (params.m_bMonochrome && grainFirst) PutGrain(sharp, {part.GetLeft(), part.GetTop()}, params, seed);
    if (params.m_bLoupe) {
        FRect inner = params.m_rcArea;
        inner.OffsetRect(-part.GetLeft(), -part.GetTop());
        FPixelProc2::DeleteMarginLoupeChroma(&sharp, &output, params.crop, inner, rotation);
        return;
    }
    LogCut(image, output, active, params);
    const FRect inSharp(kMargin, kMargin, sharp.GetCols() - kMargin, sharp.GetRows() - kMargin);
    FPixelProc2::CropSizeRotateZt6(&sharp, inSharp, params.m_szExpectedImageSize, size, params.crop, rotation, true,
                                   &output);
    if (params.m_bMonochrome && !grainFirst) PutGrain(output, {}, params, seed + 28);
}

// The part of a map with a margin around it, where the map's edge is repeated.
Map CopyWithMargin(const Map& source, const FRect& part, Scratch& scratch) {
    const FRect grown = Grown(part, kMargin);
    const Map copy = scratch.CarveMap<FPixelClass16SMono>(grown.GetCols(), grown.GetRows(), kShortage);
    ForRowBands(static_cast<uint32_t>(grown.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const FPixelClass16SMono* from = source.GetRowPtr(std::clamp(grown.GetTop() + y, 0, source.GetRows() - 1));
            for (int x = 0; x < copy.GetCols(); ++x)
                *copy.PixelAt(x, y) = from[std::clamp(grown.GetLeft() + x, 0, source.GetCols() - 1)];
        }
    });
    return copy;
}

// Brings the retinex map, which has half the picture's size, to that of the output.
void CutRetinexMap(const Map& retinex, FRect active, const Params& params, MEM_INFO& memory, Map output) {
    if (!params.m_bReducedRes && !params.m_usImageSize.Contains("LOW"))
        active = {active.GetLeft() / 2, active.GetTop() / 2, active.GetRight() / 2, active.GetBottom() / 2};
    const auto rotation = static_cast<uint32_t>(params.m_iRotation);
    if (!IsWindow(params)) {
        FPixelProc2::CropSizeRotateMono(&retinex, active, params.m_szExpectedImageSize, params.m_szOutSize, params.crop,
                                        rotation, &output);
        return;
    }
    Scratch scratch(memory);
    const Map map = CopyWithMargin(retinex, active, scratch);
    const FRect inMap(kMargin, kMargin, map.GetCols() - kMargin, map.GetRows() - kMargin);
    if (!params.m_bLoupe) {
        FPixelProc2::CropSizeRotateMono(&map, inMap, params.m_szExpectedImageSize, params.m_szOutSize, params.crop,
                                        rotation, &output);
        return;
    }
    const FSize window(params.rActiveImage.GetCols(), params.rActiveImage.GetRows());
    Map enlarged = scratch.CarveMap<FPixelClass16SMono>(window.GetCols(), window.GetRows(), kShortage);
    FPixelProc2::CropSizeRotateMono(&map, inMap, window, window, FRect(0, 0, window.GetCols(), window.GetRows()), 0,
                                    &enlarged);
    FPixelProc2::DeleteMarginLoupeLuma(&enlarged, &output, params.crop, params.m_rcArea, rotation);
}

}  // namespace

void Zt7Stage3Main(FPixmapTemplate<FPixelClass48RGB>& output, FPixmapTemplate<FPixelClass48RGB>& image,
                   const FPixmapTemplate<FPixelClass16SMono>& retinex,
                   FPixmapTemplate<FPixelClass16SMono>& outputRetinex,
                   const FPixmapTemplate<FPixelClass16SMono>& sharpL, Zt7Stage3ProcParams params) {
    FDebugPrintf("priProcessZt7Stage3: Default: = %g, Sharpness = %g, Scaled SharpenAmount = %g\n",
                 params.m_dDefaultSharpness, params.m_dSharpness,
                 ComputeSharpenAmount(params.m_dSharpness, params.m_dDefaultSharpness, params.m_dScaleX,
                                      params.m_dScaleY, params.m_usImageSize));
    if (IsCancelled(params)) return;
    MEM_INFO memory(params.m_pWork, params.m_uiWorkFree);
    const bool binned = params.m_uiFrameCount >= 2 && !IsWindow(params) && !params.m_bReducedRes;
    const FRect active = binned ? BinnedActiveImage(params) : params.rActiveImage;

    EnhanceLocalContrast(image, active, params, memory);
    if (IsCancelled(params)) return;
    FHiResTimer timer;
    timer.Start();
    SharpenAndCut(image, sharpL, active, params, memory, output);
    FDebugPrintf("CropSizeRotateZt6() time: %f\n", timer.Elapsed());
    if (IsCancelled(params)) return;
    CutRetinexMap(retinex, active, params, memory, outputRetinex);
}
