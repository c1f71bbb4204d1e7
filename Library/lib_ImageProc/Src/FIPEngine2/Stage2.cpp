#include <algorithm>
#include <cmath>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageRecords.h"
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

using Map = FPixmapTemplate<FPixelClassFlt32RGB>;

static FPixelProc2::LensDetails LensOf(const tagAdjustmentParameters& record) {
    FPixelProc2::LensDetails lens;
    lens.m_fFocalLength = static_cast<float>(RAT2FLOAT(record.rFocalLength));
    lens.m_fFocusDistance = static_cast<float>(RAT2FLOAT(record.rSubjectDistance));
    lens.m_fFNumber = static_cast<float>(RAT2FLOAT(record.rFNumber));
    lens.m_pProfile = static_cast<const char*>(record.pExtraData);
    return lens;
}

// Where a preview's frame lies in the maps of the preprocessing. At high ISO these show the picture smaller, in the
// first corner of its area.
static FRect InPreprocessed(const WorkGeometry& geometry) {
    const int reduction = static_cast<int>(geometry.m_uiISOReduction);
    if (reduction < 2) return Whole(geometry.m_szWork);
    const FRect active = geometry.OnWorkGrid(geometry.m_rcActive), &shown = geometry.m_rcReducedActive;
    auto place = [](int first, int size, int shownFirst, int shownSize, int frame) {
        const double scale = static_cast<double>(size) / shownSize;
        return std::pair(static_cast<int>(std::lround(first - scale * shownFirst)),
                         static_cast<int>(std::lround(first + scale * (frame - shownFirst))));
    };
    const auto [left, right] = place(active.GetLeft(), active.GetCols() / reduction, shown.GetLeft(), shown.GetCols(),
                                     geometry.m_szReduced.GetCols());
    const auto [top, bottom] = place(active.GetTop(), active.GetRows() / reduction, shown.GetTop(), shown.GetRows(),
                                     geometry.m_szReduced.GetRows());
    return {left, top, right, bottom};
}

Zt7Stage2ProcParams Stage2RecordOf(const FIPERequest& request) {
    const DevelopJob& job = *request.m_pJob;
    const RequestSettings& settings = job.m_Settings;
    const StageValues& values = job.m_Values;
    const WorkGeometry& geometry = job.m_Geometry;
    FColorMatrix colors = job.m_Capture.m_mtxWBColorCorrection;
    GetColorModeContrastCompensation(colors, settings.m_usColorModeName, *job.m_pCambData);

    Zt7Stage2ProcParams params = Stage2ParamsOf(job.m_Capture, colors, job.m_Settings.m_bComposed);
    params.m_pScratch = request.m_Scratch.m_pStart;
    params.m_uiScratchSize = request.m_Scratch.m_ullFree;
    params.m_bReducedRes = settings.m_bReducedImageProc;
    params.m_bLoupe = settings.m_bLoupeReq;
    params.m_bZoom = settings.m_bZoom;
    params.m_rcArea = geometry.m_rcHalfWindow;
    params.m_fHighlightBlend = job.m_Settings.m_bComposed ? 0 : static_cast<float>(values.m_dHighB);
    params.m_bBnW = settings.m_bBnW;
    params.m_cfColorMixing = FColorFloat32(values.m_cfMix);
    // Fringes are too narrow to be seen in a preview.
    if (!settings.m_bReducedImageProc) params.m_rcActiveArea = geometry.m_rcReducedActive;
    const CASettings aberration = {values.m_bCA, values.m_bCAAuto, static_cast<float>(values.m_dCAAmount),
                                   static_cast<float>(values.m_dCARed), static_cast<float>(values.m_dCABlue)};
    params.m_CACorrection = SetCAParameter(*job.m_pCambData, aberration, LensOf(*job.m_pParameters), settings.m_bBnW,
                                           FPixelProc2::preCACorrectionTiled);
    if (settings.m_bReducedImageProc || settings.m_bQuickDisplay) params.m_rcInGhostMap = InPreprocessed(geometry);
    params.m_pCancel = job.m_pCancel;
    params.m_bHighlightBypass = values.m_bHPByPass;
    params.m_uiISOReduction = std::max(geometry.m_uiISOReduction, 1u);
    params.m_uiCameraType = settings.m_uiCameraType;
    params.m_ullCamfileVersion = job.m_pParameters->ullProcessVersion;
    params.m_usText = settings.m_usColorModeName;
    params.m_pCamData = job.m_pCambData;
    return params;
}

static void CopyRows(const Map& from, const Map& to) {
    ForRowBands(static_cast<uint32_t>(from.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) std::copy_n(from.GetRowPtr(y), from.GetCols(), to.GetRowPtr(y));
    });
}

void priProcessZt7Stage2(FIPERequestZt7Stage2& request) {
    const DevelopJob& job = *request.m_pJob;
    FDebugPrintf("************************* priProcessZt7Stage2 ****************************************\n");
    Map& output = *request.m_pStage2OutImage;
    Zt7Stage2ProcParams params = Stage2RecordOf(request);
    params.m_pGhostMap = request.m_pGhostMap;
    FHiResTimer timer;
    timer.Start();
    const Map* input = request.m_pStage1Processed;
    if (const ColorShadingChange shading(job); shading) {
        CopyRows(*input, output);
        shading.Apply(output);
        input = &output;
    }
    const auto correct = job.m_Settings.m_bQuickDisplay ? Zt7Stage2NoiseReductionQuickDis : Zt7Stage2NoiseReduction;
    correct(output, *input, params, *job.m_pProfile, FPixelProc2::CACorrectionTransformZt7);
    if (job.IsCancelled()) return;
    if (params.m_ullCamfileVersion >= ProcessVersion(3, 0, 4, 0)) {
        MultiAxisCC(output, params.m_usText, *params.m_pCamData);
    }
    FDebugPrintf("Zt7 Stage 2 time: %f\n", timer.Elapsed());
}
