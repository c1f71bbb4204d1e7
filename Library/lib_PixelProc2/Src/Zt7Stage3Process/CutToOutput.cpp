/*
 * Asks a callback for just the needed part of the sharpened picture, brings it to the output's
 * size and orientation, and then fits the retinex map to the same cut. A colour picture that is
 * neither scaled, turned nor shown in the loupe is written straight into the output, without
 * scratch memory; the others go through a copy with a margin. Both cuts carve from the start of
 * the same scratch memory, so the picture must be finished before the map begins.
 */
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

// The result may reach beyond the picture: a left edge of 0 becomes -4. Whoever reads by it has to
// repeat the edge.
FRect Grown(const FRect& rect, int margin) {
    return {rect.GetLeft() - margin, rect.GetTop() - margin, rect.GetRight() + margin, rect.GetBottom() + margin};
}

// `corner` is where the picture begins in the working image.
void PutGrain(const Image& image, FPoint corner, const DevelopJob& job, uint32_t seed) {
    const StageValues& values = job.m_Values;
    if (!values.m_bGrain) return RemoveGrains(image);
    const FRect& window = job.m_Geometry.m_rcWindow;
    // The window's own offset is added to the corner: a window that begins at column 100, with its
    // margin of 4, gives 96.
    InsertGrains(image, {window.GetLeft() + corner.GetX(), window.GetTop() + corner.GetY()}, values.m_dGrainSize,
                 values.m_dGrainSoftness, seed);
}

void LogCut(const Image& image, const Image& output, const DevelopJob& job, const Params& params) {
    const FRect &active = params.rActiveImage, &cut = job.m_Geometry.m_rcCut;
    FDebugPrintf("CropSizeRotateZt6() Params:\n");
    FDebugPrintf("[inRows inCols]: [%d %d]\n", image.GetRows(), image.GetCols());
    FDebugPrintf("[outRows outCols]: [%d %d]\n", output.GetRows(), output.GetCols());
    FDebugPrintf("stData.m_szOutSize: [Rows Cols]: [%d %d]\n", params.m_szOutSize.GetRows(),
                 params.m_szOutSize.GetCols());
    FDebugPrintf("stData.m_szExpectedImageSize: [Rows Cols]: [%d %d]\n", params.m_szExpectedImageSize.GetRows(),
                 params.m_szExpectedImageSize.GetCols());
    FDebugPrintf("rActiveImage: [Top Bottom Left Right]: [%d %d %d %d]\n", active.GetTop(), active.GetBottom(),
                 active.GetLeft(), active.GetRight());
    FDebugPrintf("stData.crop: [Top Bottom Left Right]: [%d %d %d %d]\n", cut.GetTop(), cut.GetBottom(), cut.GetLeft(),
                 cut.GetRight());
    FDebugPrintf("stData.m_iRotation: %d\n", job.m_Settings.m_uiRotate);
}

// Puts grain into black-and-white pictures too.
void CutPicture(const WriteSharpPart& writePart, Image output, const DevelopJob& job, const Params& params) {
    const RequestSettings& settings = job.m_Settings;
    const FRect &active = params.rActiveImage, &cut = job.m_Geometry.m_rcCut;
    const uint32_t rotation = settings.m_uiRotate;
    const bool sizeKept = SizeOf(active) == params.m_szExpectedImageSize;
    if (sizeKept && rotation == 0 && !settings.m_bLoupeReq && !settings.m_bBnW) {
        // The cut is counted from the corner of the active image, but writePart wants places in
        // the working image: with the active image at column 8, a cut from 10 to 110 becomes 18 to
        // 118.
        FRect part = cut;
        part.OffsetRect(active.GetLeft(), active.GetTop());
        return writePart(part, output);
    }

    MEM_INFO memory = params.m_Scratch;
    Scratch scratch(memory);
    const FRect part = Grown(active, kMargin);
    const Image sharp = scratch.CarveMap<FPixelClass48RGB>(part.GetCols(), part.GetRows(), kShortage);
    writePart(part, sharp);
    if (IsStage3Cancelled(job)) return;

    // Rotations of 0, 90, 180 and 270 give 0, 7, 14 and 21. Grain put in after scaling adds 28, so
    // the two ways never share a seed.
    const uint32_t seed = 7 * (rotation / 90);
    // Grain goes in before the cut where the size is kept or only a window is worked on; if that
    // window is scaled, its grain is scaled with it. Otherwise, and for reduced pictures, it waits
    // until the output has its final size, so that scaling cannot change it.
    const bool grainFirst = (sizeKept || settings.IsWindow()) && !settings.m_bReducedImageProc;
    if (settings.m_bBnW && grainFirst) PutGrain(sharp, {part.GetLeft(), part.GetTop()}, job, seed);
    if (settings.m_bLoupeReq) {
        // The loupe's margin is given in the working image, while `sharp` begins 4 pixels further
        // out, so a window at 0 needs a shift of +4.
        FRect inner = job.m_Geometry.m_rcLoupeMargin;
        inner.OffsetRect(-part.GetLeft(), -part.GetTop());
        FPixelProc2::DeleteMarginLoupeChroma(&sharp, &output, cut, inner, rotation);
        return;
    }
    LogCut(sharp, output, job, params);
    const FRect inSharp(kMargin, kMargin, sharp.GetCols() - kMargin, sharp.GetRows() - kMargin);
    FPixelProc2::CropSizeRotateZt6(&sharp, inSharp, params.m_szExpectedImageSize, params.m_szOutSize, cut, rotation,
                                   true, &output);
    if (settings.m_bBnW && !grainFirst) PutGrain(output, {}, job, seed + 28);
}

// The part of a map with a margin around it, where the map's edge is repeated.
Map CopyWithMargin(const Map& source, const FRect& part, Scratch& scratch) {
    const FRect grown = Grown(part, kMargin);
    const Map copy = scratch.CarveMap<FPixelClass16SMono>(grown.GetCols(), grown.GetRows(), kShortage);
    ForRowBands(static_cast<uint32_t>(grown.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const FPixelClass16SMono* from = source.GetRowPtr(std::clamp(grown.GetTop() + y, 0, source.GetRows() - 1));
            // For a map of 100 columns taken whole, `copy` has 108: columns 0 to 4 read source
            // column 0, and 103 to 107 read column 99.
            for (int x = 0; x < copy.GetCols(); ++x)
                *copy.PixelAt(x, y) = from[std::clamp(grown.GetLeft() + x, 0, source.GetCols() - 1)];
        }
    });
    return copy;
}

// Brings the retinex map, which has half the picture's size, to that of the output.
void CutRetinexMap(const Map& retinex, Map output, const DevelopJob& job, const Params& params) {
    const FRect& cut = job.m_Geometry.m_rcCut;
    const uint32_t rotation = job.m_Settings.m_uiRotate;
    const FRect active =
        job.m_Settings.m_bReducedImageProc ? params.rActiveImage : job.m_Geometry.OnWorkGrid(params.rActiveImage);
    if (!job.m_Settings.IsWindow()) {
        FPixelProc2::CropSizeRotateMono(&retinex, active, params.m_szExpectedImageSize, params.m_szOutSize, cut,
                                        rotation, &output);
        return;
    }
    MEM_INFO memory = params.m_Scratch;
    Scratch scratch(memory);
    // A window fills its map to the edges, so scaling would find nothing to read beside it; the
    // copy supplies those pixels.
    const Map map = CopyWithMargin(retinex, active, scratch);
    const FRect inMap(kMargin, kMargin, map.GetCols() - kMargin, map.GetRows() - kMargin);
    if (!job.m_Settings.m_bLoupeReq) {
        FPixelProc2::CropSizeRotateMono(&map, inMap, params.m_szExpectedImageSize, params.m_szOutSize, cut, rotation,
                                        &output);
        return;
    }
    const FSize window = SizeOf(params.rActiveImage);
    // The half-size map is first enlarged to the window, unturned, because the loupe's margin is
    // counted in the window's pixels; the rotation comes with the last step. `map` is still being
    // read, so both must fit into the scratch memory at once.
    Map enlarged = scratch.CarveMap<FPixelClass16SMono>(window.GetCols(), window.GetRows(), kShortage);
    FPixelProc2::CropSizeRotateMono(&map, inMap, window, window, Whole(window), 0, &enlarged);
    FPixelProc2::DeleteMarginLoupeLuma(&enlarged, &output, cut, job.m_Geometry.m_rcLoupeMargin, rotation);
}

}  // namespace

void CutToOutput(const WriteSharpPart& writePart, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                 const FPixmapTemplate<FPixelClass48RGB>& output,
                 const FPixmapTemplate<FPixelClass16SMono>& outputRetinex, const DevelopJob& job,
                 const Zt7Stage3ProcParams& params) {
    FHiResTimer timer;
    timer.Start();
    CutPicture(writePart, output, job, params);
    FDebugPrintf("CropSizeRotateZt6() time: %f\n", timer.Elapsed());
    // This also catches a cancel that made CutPicture return early; the map is then not written.
    if (!IsStage3Cancelled(job)) CutRetinexMap(retinex, outputRetinex, job, params);
}
