/*
 * Makes the output picture from the picture and Retinex map of stage 3. The handler sends a
 * request to FinishZoom or FinishRows, which choose the part to show, take colour fringes away and
 * call Finish. Finish renders through the tables and colour matrices and may add a simulated lens
 * vignette. The stage 3 picture is kept for later requests, so defringing goes to a carved copy,
 * unless the rows were freshly enlarged.
 */
#include <algorithm>
#include <cstring>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Defringing.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensVignettingSim.h"
#include "Library/lib_PixelProc2/Src/Parameters/GrayBalanceGains.h"
#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/TransformColor/ProcessToOutput.h"
#include "Library/lib_PixelProc2/Src/TransformColor/Upsampling.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

constexpr char kNoMemory[] = "priProcessZt7Stage4(): No memory\n";

using Image = FPixmapTemplate<FPixelClass48RGB>;
using RetinexMap = FPixmapTemplate<FPixelClass16SMono>;

DefringeData FringeOf(const StageValues::Defringe& fringe) {
    return {fringe.m_bOn, fringe.m_dHue, fringe.m_dSecond, fringe.m_dThird};
}

FColorFloat GainsOf(const FIPERequestZt7Stage4& request) {
    const DevelopJob& job = *request.m_pJob;
    // A copy, since the balance step changes the gains and the request must keep its own. Black
    // and white skips that step.
    FColorFloat32 gains(request.m_cfGains);
    // Another balance of the colours makes the picture neither brighter nor darker.
    if (!job.m_Settings.m_bBnW) AdjustGrayBalanceGainsStage4QD(*request.m_pStage3Image, gains);
    return GetOutputGains(FColorFloat(gains), job.m_Settings.m_bBnW, job.m_Settings.m_bComposed);
}

// A quick display has none.
bool HasGrain(const DevelopJob& job) {
    return job.m_Settings.m_bBnW && job.m_Values.m_bGrain && !job.m_Settings.m_bQuickDisplay;
}

bool HasFringes(const DevelopJob& job) {
    // Fringes are a matter of colour pictures only, and one of the two corrections being on is
    // enough.
    return !job.m_Settings.m_bBnW && (job.m_Values.m_Green.m_bOn || job.m_Values.m_Magenta.m_bOn);
}

void Render(const FIPERequestZt7Stage4& request, const Image& image, const RetinexMap& retinex, FPixmap& output) {
    const DevelopJob& job = *request.m_pJob;
    constexpr FColorSpace kWorkingSpace = 2;
    const RequestSettings& settings = job.m_Settings;
    const OutputTables tables(request.m_pToneLUT, request.m_pToneCurveEditorLUT, request.m_pRtnxLUT,
                              request.m_pGammaLUT, request.m_pUngammaLUT);
    const OutputMatrices matrices = GetOutputMatrices(job.m_Values.m_dSaturation, kWorkingSpace,
                                                      settings.m_uiColorSpace, job.m_Settings.m_bComposed);
    const OutputSettings look = {GainsOf(request), settings.m_bBnW, HasGrain(job)};
    // A zoom shows only a part of the picture, so it leaves the histogram alone.
    auto* histogram = settings.m_bZoom ? nullptr : static_cast<uint8_t*>(job.m_pParameters->pPathBuffer);
    if (job.m_Settings.m_bComposed) {
        // The first two entries are the levels for rendering; the third goes into the tone table
        // when that is made.
        const ComposedLevels levels = {job.m_adComposedRange[0], job.m_adComposedRange[1]};
        ProcessToOutputDRX(image, &retinex, tables, matrices, look, levels, output, histogram);
    } else {
        ProcessToOutput(image, &retinex, tables, matrices, look, output, histogram);
    }
}

// `clean` may be the same picture.
void TakeFringesAway(const DevelopJob& job, const Image& image, const Image& clean) {
    const StageValues& values = job.m_Values;
    // With nothing to correct, `clean` is not written at all. A caller with a separate picture has
    // to check HasFringes first, as CopyWithoutFringes does.
    if (HasFringes(job)) Defringing(clean, image, FringeOf(values.m_Green), FringeOf(values.m_Magenta));
}

// The next touch of a slider finds a kept picture again: it must not lose its colours a second time.
Image CopyWithoutFringes(const DevelopJob& job, const Image& kept, Scratch& scratch) {
    // Without fringes the kept picture itself is returned and no memory is carved, so the result
    // must only be read.
    if (!HasFringes(job)) return kept;
    const Image copy = scratch.CarveMap<FPixelClass48RGB>(kept.GetCols(), kept.GetRows(), kNoMemory);
    TakeFringesAway(job, kept, copy);
    return copy;
}

// Fills the output with a picture of its size, the part of the whole one that begins at `corner`.
void Finish(const FIPERequestZt7Stage4& request, const Image& image, const RetinexMap& retinex, const FPoint& corner,
            FPixmap& output) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const StageValues& values = job.m_Values;
    const WorkGeometry& geometry = job.m_Geometry;
    Render(request, image, retinex, output);
    if (settings.m_bBnW && values.m_bLV) {
        // The vignette depends on the place in the whole picture. The whole size and the corner
        // let a strip or a zoomed part get the same shade as in one full pass.
        LensVignettingSim(output, static_cast<float>(values.m_dLVAmount), static_cast<float>(values.m_dLVMidPoint),
                          settings.m_bZoom ? geometry.m_szZoomPicture : geometry.m_szOutput, corner);
    }
}

// The wanted part may reach beyond the picture: there the output is black.
template <class Pixel>
void FinishZoom(const FIPERequestZt7Stage4& request, Scratch& scratch, const FPixmapTemplate<Pixel>& output) {
    const DevelopJob& job = *request.m_pJob;
    const Image& image = *request.m_pStage3Image;
    const FRect &wanted = job.m_Geometry.m_rcZoomOutput, &zoom = job.m_Geometry.m_rcZoom;
    // Clears the whole output first, so what lies outside the picture stays black, also when
    // nothing of the picture is wanted and the function returns early.
    std::memset(static_cast<void*>(output.GetBuffer()), 0, output.GetBytes());
    // Cuts the wanted part to the picture. If columns -20 to 80 are wanted, 0 to 80 are shown.
    const FRect shown(std::max(wanted.GetLeft(), 0), std::max(wanted.GetTop(), 0),
                      std::min(wanted.GetRight(), image.GetCols()), std::min(wanted.GetBottom(), image.GetRows()));
    if (shown.IsEmpty()) return;
    FRect inOutput = shown;
    // Moves the shown part into the coordinates of the output: with a wanted left of -20, columns
    // 0 to 80 land at 20 to 100. With a zoom that begins at 500 the corner is then 520.
    inOutput.OffsetRect(-wanted.GetLeft(), -wanted.GetTop());
    // Looks into the output itself: what Finish writes to the part needs no copying back.
    FPixmapTemplate<Pixel> part = PartOf(output, inOutput);
    Finish(request, CopyWithoutFringes(job, PartOf(image, shown), scratch), PartOf(*request.m_pStage3ImageRtnx, shown),
           {zoom.GetLeft() + inOutput.GetLeft(), zoom.GetTop() + inOutput.GetTop()}, part);
}

// Fills a strip of the full picture: as many rows as the output has, beginning at m_uiFirstRow.
void FinishRows(const FIPERequestZt7Stage4& request, Scratch& scratch) {
    const DevelopJob& job = *request.m_pJob;
    const Image& image = *request.m_pStage3Image;
    const RetinexMap& retinex = *request.m_pStage3ImageRtnx;
    FPixmap& output = *request.m_pOutImage;
    const int first = static_cast<int>(request.m_uiFirstRow);
    if (job.m_Geometry.IsEnlarged()) {
        const EnlargedRows rows =
            OriginalPellionUpsampling(image, retinex, job.m_Geometry.m_szDelivered, first, output.GetRows(),
                                      {HasGrain(job), job.m_Settings.IsLow()}, scratch);
        // The enlarged rows were made just now for this strip, so they can be defringed in place.
        TakeFringesAway(job, rows.image, rows.image);
        return Finish(request, rows.image, rows.retinex, {0, first}, output);
    }
    // The strip is as wide as the output, so the kept picture has to be at least that wide. The
    // corner adds the place of the image: a first row of 200 in an image that begins at 10 gives
    // 210.
    const FRect shown(0, first, output.GetCols(), first + output.GetRows()), &all = job.m_Geometry.m_rcImage;
    Finish(request, CopyWithoutFringes(job, PartOf(image, shown), scratch), PartOf(retinex, shown),
           {all.GetLeft(), all.GetTop() + first}, output);
}

}  // namespace

void priProcessZt7Stage4(FIPERequestZt7Stage4& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage4 ****************************************\n");
    FHiResTimer timer;
    timer.Start();
    FPixmap& output = *request.m_pOutImage;
    Scratch scratch(request.m_Scratch);
    if (!job.m_Settings.m_bZoom) {
        // FinishRows renders to whatever pixel type the output has; FinishZoom needs the type at
        // compile time, hence the two calls.
        FinishRows(request, scratch);
    } else if (output.GetPixelType() == FPixmap::RGB48) {
        FinishZoom(request, scratch, static_cast<FPixmapTemplate<FPixelClass48RGB>&>(output));
    } else {
        // A zoom that is not RGB48 is taken for RGB24 without a check, so a zoom output has to be
        // one of the two.
        FinishZoom(request, scratch, static_cast<FPixmapTemplate<FPixelClass24RGB>&>(output));
    }
    FDebugPrintf("Zt6 Stage 4 time: %f\n", timer.Elapsed());
}
