#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// The tables that stage 4 works with: tone and tone-curve editor from the executor, the others made here.

void IPManager2::priMakeToneLUT() {
    if (!StartStage(87)) return;
    if (!m_Pictures.CarveTable(EImage::ToneLUT, 4, "Tone", true, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeToneLUT:Cache allocation failed."};
    }
    if (!m_Pictures.CarveTable(EImage::ToneCurveEditorLUT, 4, "ToneCurveEditorLUT", true, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeToneLUT: Tone curve editor cache allocation failed."};
    }
    if (!LockOutputs({EImage::ToneLUT, EImage::ToneCurveEditorLUT}, false,
                     "priMakeToneLUT: waiting for someone else to process.\n")) {
        return;
    }
    auto request = std::make_unique<FIPERequestGenerateToneLUT>();
    request->m_pToneLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneLUT);
    request->m_pToneCurveEditorLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneCurveEditorLUT);
    PostStage(std::move(request));
}

void IPManager2::priWaitMakeToneLUT() {
    if (!StageEnded(88)) return;
    FinishStage(STATE_RETINEX_LUT, "priWaitMakeToneLUT");
}

void IPManager2::priMakeRetinexLUT() {
    if (!StartStage(88)) return;
    if (!m_Pictures.CarveTable(EImage::RtnxLUT, 4, "Rtnx", false, true)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeRetinexLUT:Cache allocation failed."};
    }
    m_uiState = STATE_GAMMA_LUT;
}

void IPManager2::priMakeGammaLUT() {
    if (!StartStage(89)) return;
    if (!m_Pictures.CarveTable(EImage::GammaLUT, 4, "Gamma", false, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation failed."};
    }
    if (!m_Pictures.CarveTable(EImage::UngammaLUT, 4, "UnGamma", false, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation (of ungammalut) failed."};
    }
    m_uiState = m_Settings.m_uiKind == MODE_QUICK_DISPLAY ? STATE_QUICK_DISPLAY : STATE_STAGE4;
}
