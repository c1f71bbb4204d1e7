/*
 * Fills the two lookup tables that the sliders and the tone curve editor control, for stage 4 to
 * render with. Each table is built straight into the memory the request points to. The tone table
 * depends on camera data, colour mode and sliders; the editor table on the edited curve and the
 * output colour space.
 */
#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

static ToneLUT TableOf(uint16_t* entries) {
    constexpr uint32_t kSize = OutputTables::kSize;
    // Three channels lie one behind the other, each kSize entries long.
    return {entries, entries + kSize, entries + 2 * kSize, kSize};
}

static ToneSliders SlidersOf(const FIPERequest& request) {
    const DevelopJob& job = *request.m_pJob;
    const StageValues& values = job.m_Values;
    ToneSliders sliders = {values.m_dExposure, values.m_dShadows, values.m_dContrast, values.m_dHighlights};
    if (!job.m_Settings.m_bBnW) {
        FColorMatrix unused;
        // A colour mode may need some contrast of its own, which is added to the slider. The
        // matrix that the function also fills is not needed here.
        sliders.m_dContrast +=
            GetColorModeContrastCompensation(unused, job.m_Settings.m_usColorModeName, *job.m_pCambData);
    }
    return sliders;
}

static void FillToneLUT(const FIPERequestGenerateToneLUT& request) {
    const DevelopJob& job = *request.m_pJob;
    constexpr double kWhite = 16384;  // of the developed picture
    constexpr unsigned int kBits = 16;
    const RequestSettings& settings = job.m_Settings;
    ToneParams params = SetUpToneParamsZt6(*job.m_pCambData, settings.m_eColorMode, settings.m_bBnW);
    // Part of the tone curve's shape: the second steepness is lowered by 0.7 unless m_bField66Is3
    // is set.
    if (!settings.m_bField66Is3) params.m_fTCFSteepness2 -= 0.7f;
    const ToneLUT table = TableOf(request.m_pToneLUT);
    if (job.m_Settings.m_bComposed) {
        // A composed picture needs the third entry of its range as well; the rest of the input is
        // the same.
        GenerateZt6ToneCurveDRX(kWhite, job.m_adComposedRange[2], params, SlidersOf(request), kBits, table,
                                settings.m_bBnW);
    } else {
        GenerateZt6ToneCurve(kWhite, params, SlidersOf(request), kBits, table, settings.m_bBnW);
    }
}

static void FillToneCurveEditorLUT(const FIPERequestGenerateToneLUT& request) {
    const DevelopJob& job = *request.m_pJob;
    const StageValues::ToneCurve& curve = job.m_Values.m_ToneCurve;
    ToneCurveEdits edits;
    // Each amount is converted to float, so the target array has to be at least as long as the
    // source.
    std::ranges::transform(curve.m_adAmount, edits.m_afAmount, [](double value) { return static_cast<float>(value); });
    // The count comes from the target, so the source must hold at least as many ends as there are
    // splits.
    std::copy_n(curve.m_ausEnd, std::size(edits.m_afSplit), edits.m_afSplit);
    GenerateToneCurveEditorLut(TableOf(request.m_pToneCurveEditorLUT), edits, job.m_Settings.m_uiColorSpace);
}

void priProcessGenerateToneLUT(FIPERequestGenerateToneLUT& request) {
    FDebugPrintf("************************* priProcessGenerateToneLUT ****************************************\n");
    FHiResTimer timer;
    timer.Start();
    FillToneLUT(request);
    FillToneCurveEditorLUT(request);
    FDebugPrintf("GenToneCurve time: %f\n", timer.Elapsed());
}
