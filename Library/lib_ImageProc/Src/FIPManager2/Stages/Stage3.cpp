#include <algorithm>
#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Local contrast, sharpening, grain, and the cut to the output's geometry.

void IPManager2::PlaceStage3Outputs() {
    if (!m_Pictures.Carve(EImage::Stage3Out)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt6:Cache allocation failed on stg3Out image."};
    }
    if (!m_Pictures.Carve(EImage::Stage3Rtnx)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed on rtnx image."};
    }
    FIPMCommon::AddLineBuffer(m_Pictures[EImage::Stage3Out].m_pObj, 5);
    CacheImageRecord& record = m_Pictures.RecordOf(EImage::Stage3Out);
    record.m_AutoAdjust = {};
    record.m_rcValid = m_Job.m_Geometry.m_rcCut;
    record.m_szImage =
        m_Job.m_Geometry.IsEnlarged() ? m_Pictures[EImage::Stage3Out].m_szImage : m_Job.m_Geometry.m_szOutput;
}

void IPManager2::priStage3ProcessZt7() {
    if (!StartStage(75)) return;
    if (!m_bStagePrepared) {
        if (!m_Pictures.Restore(EImage::Stage2BOut) || !m_Pictures.Restore(EImage::Stage2BSharpL) ||
            !PlaceInput(EImage::Stage1Rtnx)) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed."};
        }
        PlaceStage3Outputs();
        const CacheImageRecord& from = m_Pictures.RecordOf(EImage::Stage2BOut);
        CacheImageRecord& record = m_Pictures.RecordOf(EImage::Stage3Out);
        std::copy(std::begin(from.m_adCarried), std::end(from.m_adCarried), record.m_adCarried);
        record.m_dSignalMaximum = from.m_dSignalMaximum;
        m_Pictures.Consume(EImage::Stage2BOut);
    }
    if (!LockOutputs({EImage::Stage3Out}, false, "priStage3ProcessZt7: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage3>();
    request->m_pStage2BImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    request->m_pStage2ImageL = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage2BSharpL);
    request->m_pRtnxImage = m_Pictures.MapOf<FPixelClass16SMono>(InputOf(EImage::Stage1Rtnx));
    request->m_pOutImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    request->m_pOutImageRtnx = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    request->m_Scratch = m_Pictures.LendAllOf(2, "Stage3Temp");
    PostStage(std::move(request));
}

uint32_t IPManager2::StateAfterStage3() const {
    switch (m_pCurrentRequest->m_uiType) {
        case FIPManagerRequest::AutoAdjust:
            return m_Job.m_Settings.m_bPickedPoint ? STATE_AUTO_ADJUST : STATE_TONE_LUT;
        case FIPManagerRequest::GrayBalance:
            return STATE_GRAY_BALANCE;
        case FIPManagerRequest::Defringe:
            return STATE_DEFRINGE;
        default:
            return STATE_TONE_LUT;
    }
}

void IPManager2::priWaitStage3Process() {
    if (!StageEnded(85)) return;
    m_Pictures.RecordOf(EImage::Stage3Out).m_cfGrayBalanceGains = m_Job.m_Values.m_cfColorAdjust;
    // The last picture of a surface goes first: then none has to move.
    m_Pictures.MoveOff(EImage::Stage2BSharpL);
    FinishStage(StateAfterStage3(), "priWaitStage3Process");
    m_Pictures.MoveOff(InputOf(EImage::Stage1Rtnx));
}
