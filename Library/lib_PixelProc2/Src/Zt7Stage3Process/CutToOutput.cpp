#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/CutToOutput.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;
using Map = FPixmapTemplate<FPixelClass16SMono>;
using Params = Zt7Stage3ProcParams;

constexpr char kShortage[] = "Zt7 Stage 3 Main(): the work memory is too small\n";
constexpr int kMargin = 4;  // what scaling reads beside the part that it cuts out

FRect Grown(const FRect& rect, int margin) {
    return {rect.GetLeft() - margin, rect.GetTop() - margin, rect.GetRight() + margin, rect.GetBottom() + margin};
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

// Puts grain into black-and-white pictures too.
void CutPicture(const WriteSharpPart& writePart, const FRect& active, const Params& params, MEM_INFO& memory,
                Image output) {
    const auto rotation = static_cast<uint32_t>(params.m_iRotation);
    const bool turned = rotation % 180 != 0;
    const FSize& size = params.m_szOutSize;
    const bool sizeKept = active.GetCols() == (turned ? size.GetRows() : size.GetCols()) &&
                          active.GetRows() == (turned ? size.GetCols() : size.GetRows());
    if (sizeKept && rotation == 0 && !params.m_bLoupe && !params.m_bBnW) {
        FRect part = params.crop;
        part.OffsetRect(active.GetLeft(), active.GetTop());
        return writePart(part, output);
    }

    Scratch scratch(memory);
    const FRect part = Grown(active, kMargin);
    const Image sharp = scratch.CarveMap<FPixelClass48RGB>(part.GetCols(), part.GetRows(), kShortage);
    writePart(part, sharp);
    if (IsCancelled(params)) return;

    const uint32_t seed = 7 * (rotation / 90);
    const bool grainFirst = (sizeKept || IsWindow(params)) && !params.m_bReducedRes;
    if (params.m_bBnW && grainFirst) PutGrain(sharp, {part.GetLeft(), part.GetTop()}, params, seed);
    if (params.m_bLoupe) {
        FRect inner = params.m_rcArea;
        inner.OffsetRect(-part.GetLeft(), -part.GetTop());
        FPixelProc2::DeleteMarginLoupeChroma(&sharp, &output, params.crop, inner, rotation);
        return;
    }
    LogCut(sharp, output, active, params);
    const FRect inSharp(kMargin, kMargin, sharp.GetCols() - kMargin, sharp.GetRows() - kMargin);
    FPixelProc2::CropSizeRotateZt6(&sharp, inSharp, params.m_szExpectedImageSize, size, params.crop, rotation, true,
                                   &output);
    if (params.m_bBnW && !grainFirst) PutGrain(output, {}, params, seed + 28);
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
    if (!params.m_bReducedRes && params.m_eImageSize != IMAGE_SIZE_LOW)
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
    const FSize window = SizeOf(params.rActiveImage);
    Map enlarged = scratch.CarveMap<FPixelClass16SMono>(window.GetCols(), window.GetRows(), kShortage);
    FPixelProc2::CropSizeRotateMono(&map, inMap, window, window, Whole(window), 0, &enlarged);
    FPixelProc2::DeleteMarginLoupeLuma(&enlarged, &output, params.crop, params.m_rcArea, rotation);
}

}  // namespace

void CutToOutput(const WriteSharpPart& writePart, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                 const FRect& active, const Zt7Stage3ProcParams& params, MEM_INFO& memory,
                 const FPixmapTemplate<FPixelClass48RGB>& output,
                 const FPixmapTemplate<FPixelClass16SMono>& outputRetinex) {
    FHiResTimer timer;
    timer.Start();
    CutPicture(writePart, active, params, memory, output);
    FDebugPrintf("CropSizeRotateZt6() time: %f\n", timer.Elapsed());
    if (!IsCancelled(params)) CutRetinexMap(retinex, active, params, memory, outputRetinex);
}
