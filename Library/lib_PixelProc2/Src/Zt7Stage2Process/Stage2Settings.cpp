/*
 * Gathers from a job what the second stage works with: the colour matrix, the settings for
 * chromatic aberration and the place of the picture in the maps. Stage2ParamsOf calls the other
 * functions and puts their results together, while SetCAParameter can also be called alone with
 * other lens data. Nothing is kept between calls, and the job is only read.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

#include <cmath>
#include <utility>

#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

FPixelProc2::LensDetails LensOf(const tagAdjustmentParameters& record) {
    FPixelProc2::LensDetails lens;
    lens.m_fFocalLength = static_cast<float>(RAT2FLOAT(record.rFocalLength));
    lens.m_fFocusDistance = static_cast<float>(RAT2FLOAT(record.rSubjectDistance));
    lens.m_fFNumber = static_cast<float>(RAT2FLOAT(record.rFNumber));
    lens.m_pProfile = static_cast<const char*>(record.pExtraData);
    return lens;
}

// Where the picture lies in the maps of the preprocessing; empty: all over them.
FRect InPreprocessed(const DevelopJob& job) {
    const WorkGeometry& geometry = job.m_Geometry;
    // The order matters: a window has a place of its own even in a preview, and what is left after
    // the second test is a reduced or quick picture.
    if (job.m_Settings.IsWindow()) return geometry.m_rcHalfWindow;
    if (!job.m_Settings.m_bReducedImageProc && !job.m_Settings.m_bQuickDisplay) return {};
    const int reduction = static_cast<int>(geometry.m_uiISOReduction);
    if (reduction < 2) return Whole(geometry.m_szWork);

    // At high ISO the maps show it smaller, in the first corner of its area.
    const FRect active = geometry.OnWorkGrid(geometry.m_rcActive), &shown = geometry.m_rcReducedActive;
    // Scales the shown area to the active one and extends that to the whole frame. With first 10,
    // size 100, shown from 20 over 200 and a frame of 240, the scale is 0.5 and the place runs
    // from 0 to 120. It can begin below 0; FindRebuilt limits its indexes for that.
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

}  // namespace

Zt7Stage2ProcParams Stage2ParamsOf(const DevelopJob& job) {
    const RequestSettings& settings = job.m_Settings;
    // A copy, since the colour mode adjusts it and the job is const.
    FColorMatrix colors = job.m_Capture.m_mtxWBColorCorrection;
    GetColorModeContrastCompensation(colors, settings.m_usColorModeName, *job.m_pCambData);

    Zt7Stage2ProcParams params;
    // Without the ISO gain, corrected and uncorrected colours are on one level when
    // RawColorBlending mixes them. It multiplies the mix by the gain afterwards.
    params.m_mtxColor = colors * (1 / job.m_Capture.m_fISOGain);
    params.m_CACorrection = SetCAParameter(job, LensOf(*job.m_pParameters));
    // Fringes are too narrow to be seen in a preview.
    if (settings.m_bReducedImageProc) params.m_CACorrection.m_bEnabled = false;
    params.m_rcInGhostMap = InPreprocessed(job);
    return params;
}

FPixelProc2::CACorrectionData SetCAParameter(const DevelopJob& job, const FPixelProc2::LensDetails& lens) {
    constexpr uint32_t kManualOnly = 1;
    const StageValues& values = job.m_Values;
    const bool monochrome = job.m_Settings.m_bBnW;
    FPixelProc2::CACorrectionData ca;
    // A lens that allows manual correction alone overrules the user's choice of automatic.
    ca.m_bAutomatic = values.m_bCAAuto && lens.m_uiMode != kManualOnly;
    ca.m_fScale = static_cast<float>(values.m_dCAAmount);
    // In automatic mode red carries the common amount, while blue still holds the manual value.
    ca.m_fRedScale = ca.m_bAutomatic ? ca.m_fScale : static_cast<float>(values.m_dCARed);
    ca.m_fBlueScale = static_cast<float>(values.m_dCABlue);
    ca.m_bEnabled = values.m_bCA && !monochrome;
    if (!values.m_bCA) FDebugPrintf("Chromatic Aberration Preview disabled in Lens Correction Window.\n");
    if (monochrome) FDebugPrintf("No CA correction for Monochrome.\n");
    // Leaves before the estimate, so m_fEstimate keeps its default when the correction is off.
    if (!ca.m_bEnabled) return ca;

    if (ca.m_bAutomatic) {
        FDebugPrintf("CA initiated with scale: %f \n", ca.m_fScale);
    } else {
        FDebugPrintf("Manual CA initiated with scaleR : %f scaleB: %f\n", ca.m_fRedScale, ca.m_fBlueScale);
    }
    ca.m_fEstimate =
        FPixelProc2::preCACorrectionTiled(job.m_Geometry.m_rcActive, ca.m_fRedScale, ca.m_fBlueScale, lens, ca);
    // Comes after the estimate, so that in automatic mode both scales are returned equal.
    if (ca.m_bAutomatic) ca.m_fScale = ca.m_fRedScale;
    return ca;
}
