#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// The tables that stage 4 works with: tone and tone-curve editor from the executor, the others made here.

// Lays a table on the surface of the tables; tells whether it is there.
bool IPManager2::PlaceTable(EImage number, const char* blockLabel, bool color, bool wide) {
    Intermediate& table = m_Images[number];
    if (table.m_pObj) return true;
    stSurfacePointer& surface = Surface(4);
    table.m_pObj =
        wide ? FIPMCommon::GetCacheLUTFromPtrD(surface.GetBlock(), surface.GetBlockSize(), table.m_usLabel, color)
             : FIPMCommon::GetCacheLUTFromPtr(surface.GetBlock(), surface.GetBlockSize(), table.m_usLabel, color);
    if (!table.m_pObj) return false;
    if (!surface.HaveSpace(table.m_pObj->GetSize())) {
        Release(number);
        return false;
    }
    surface.AddBlock(table.m_pObj->GetSize(), stSurfaceObject(blockLabel, 0, 0), table.m_pObj);
    m_aUnfinished.push_back({4, blockLabel});
    return true;
}

void IPManager2::priMakeToneLUT() {
    if (!StartStage(87)) return;
    if (!PlaceTable(EImage::ToneLUT, "Tone", true, false)) {
        return Fail(ERROR_MEMORY, "IPManager2::priMakeToneLUT:Cache allocation failed.");
    }
    if (!PlaceTable(EImage::ToneCurveEditorLUT, "ToneCurveEditorLUT", true, false)) {
        return Fail(ERROR_MEMORY, "IPManager2::priMakeToneLUT: Tone curve editor cache allocation failed.");
    }
    if (!LockOutputs({EImage::ToneLUT, EImage::ToneCurveEditorLUT}, false,
                     "priMakeToneLUT: waiting for someone else to process.\n")) {
        return;
    }
    auto request = std::make_unique<FIPERequestGenerateToneLUT>();
    request->m_pToneLUT = EntriesOf<uint16_t>(EImage::ToneLUT);
    request->m_pToneCurveEditorLUT = EntriesOf<uint16_t>(EImage::ToneCurveEditorLUT);
    PostStage(std::move(request), 87, 88);
}

void IPManager2::priWaitMakeToneLUT() {
    if (!StageEnded(88)) return;
    FinishStage({}, STATE_RETINEX_LUT, "priWaitMakeToneLUT");
}

void IPManager2::priMakeRetinexLUT() {
    if (!StartStage(88)) return;
    if (!PlaceTable(EImage::RtnxLUT, "Rtnx", false, true)) {
        return Fail(ERROR_MEMORY, "IPManager2::priMakeRetinexLUT:Cache allocation failed.");
    }
    m_uiState = STATE_GAMMA_LUT;
}

void IPManager2::priMakeGammaLUT() {
    if (!StartStage(89)) return;
    if (!PlaceTable(EImage::GammaLUT, "Gamma", false, false)) {
        return Fail(ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation failed.");
    }
    if (!PlaceTable(EImage::UngammaLUT, "UnGamma", false, false)) {
        return Fail(ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation (of ungammalut) failed.");
    }
    m_uiState = m_Settings.m_uiKind == MODE_QUICK_DISPLAY ? STATE_QUICK_DISPLAY : STATE_STAGE4;
}
