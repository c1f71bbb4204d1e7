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
    return {entries, entries + kSize, entries + 2 * kSize, kSize};
}

static ToneSliders SlidersOf(const FIPERequest& request) {
    const StageValues& values = request.m_Values;
    ToneSliders sliders = {values.m_dExposure, values.m_dShadows, values.m_dContrast, values.m_dHighlights};
    if (!request.m_Settings.m_bBnW) {
        FColorMatrix unused;
        sliders.m_dContrast +=
            GetColorModeContrastCompensation(unused, request.m_Settings.m_usColorModeName, *request.m_pCambData);
    }
    return sliders;
}

static void FillToneLUT(const FIPERequestGenerateToneLUT& request) {
    constexpr double kWhite = 16384;  // of the developed picture
    constexpr unsigned int kBits = 16;
    const RequestSettings& settings = request.m_Settings;
    ToneParams params = SetUpToneParamsZt6(*request.m_pCambData, settings.m_eColorMode, settings.m_bBnW);
    if (!settings.m_bField66Is3) params.m_fTCFSteepness2 -= 0.7f;
    const ToneLUT table = TableOf(request.m_pToneLUT);
    if (request.m_bComposed) {
        GenerateZt6ToneCurveDRX(kWhite, request.m_adComposedRange[2], params, SlidersOf(request), kBits, table,
                                settings.m_bBnW);
    } else {
        GenerateZt6ToneCurve(kWhite, params, SlidersOf(request), kBits, table, settings.m_bBnW);
    }
}

static void FillToneCurveEditorLUT(const FIPERequestGenerateToneLUT& request) {
    const double* curve = request.m_Values.m_adToneCurve;
    ToneCurveEdits edits;
    std::transform(curve, curve + 4, edits.m_afAmount, [](double value) { return static_cast<float>(value); });
    std::transform(curve + 5, curve + 8, edits.m_afSplit, [](double value) { return static_cast<float>(value); });
    GenerateToneCurveEditorLut(TableOf(request.m_pToneCurveEditorLUT), edits, request.m_Settings.m_uiColorSpace);
}

void priProcessGenerateToneLUT(FIPERequestGenerateToneLUT& request) {
    FDebugPrintf("************************* priProcessGenerateToneLUT ****************************************\n");
    FHiResTimer timer;
    timer.Start();
    FillToneLUT(request);
    FillToneCurveEditorLUT(request);
    FDebugPrintf("GenToneCurve time: %f\n", timer.Elapsed());
}
