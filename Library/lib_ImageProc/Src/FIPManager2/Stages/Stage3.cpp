#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Local contrast, sharpening, grain, and the cut to the output's geometry.

void IPManager2::priStage3ProcessZt7() {
    if (!StartStage(75)) return;
    if (!m_bStagePrepared) {
        const FSize size = m_Geometry.m_szSharpL;
        if (!Restore(EImage::Stage2BOut, 1, FPixmap::RGB48, size) ||
            !Restore(EImage::Stage2BSharpL, 1, FPixmap::SMono16, size) ||
            !Restore(EImage::Stage1Rtnx, 3, FPixmap::SMono16, m_Geometry.m_szReduced)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed.");
        }
        const FSize cut(m_Geometry.m_rcCut.GetCols(), m_Geometry.m_rcCut.GetRows());
        if (!Carve(EImage::Stage3Out, 0, FPixmap::RGB48, cut)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage3ProcessZt6:Cache allocation failed on stg3Out image.");
        }
        if (!Carve(EImage::Stage3Rtnx, 0, FPixmap::SMono16, cut)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed on rtnx image.");
        }
        if (!Carve(EImage::Stage3ColorSharpL, 0, FPixmap::SRGB48, size)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed on ColorSharpL image.");
        }
        const CacheImageRecord& from = *CacheImageRecord::Of(m_Images[EImage::Stage2BOut].m_pObj);
        CacheImageRecord& record = *CacheImageRecord::Of(m_Images[EImage::Stage3Out].m_pObj);
        std::copy(std::begin(from.m_adCarried), std::end(from.m_adCarried), record.m_adCarried);
        record.m_dSignalMaximum = from.m_dSignalMaximum;
        record.m_AutoAdjust = {};
        record.m_rcValid = m_Geometry.m_rcCut;
        record.m_szImage = m_Geometry.InParts() ? cut : m_pCurrentRequest->m_szOutput;
    }
    if (!LockOutputs({EImage::Stage3Out}, false, "priStage3ProcessZt7: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage3>();
    request->m_pStage2BImage = MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    request->m_pStage2ImageL = MapOf<FPixelClass16SMono>(EImage::Stage2BSharpL);
    request->m_pRtnxImage = MapOf<FPixelClass16SMono>(EImage::Stage1Rtnx);
    request->m_pOutImage = MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    request->m_pOutImageRtnx = MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    request->m_pColorSharpL = MapOf<FPixelClass48SRGB>(EImage::Stage3ColorSharpL);
    request->m_bStripOutput = m_Geometry.m_bStripOutput;
    request->m_bLargeOutput = m_Geometry.m_bLargeOutput;
    request->m_bSplitOutput = m_Geometry.m_bSplitOutput;
    LendAllOf(*request, 2, "Stage3Temp");
    PostStage(std::move(request), 75, 85);
}

uint32_t IPManager2::StateAfterStage3() const {
    switch (m_pCurrentRequest->m_uiType) {
        case FIPManagerRequest::AutoAdjust:
            return m_Settings.m_bPickedPoint ? STATE_AUTO_ADJUST : STATE_TONE_LUT;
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
    CacheImageRecord::Of(m_Images[EImage::Stage3Out].m_pObj)->m_cfGrayBalanceGains = m_Values.m_cfColorAdjust;
    FinishStage({EImage::Stage3Out, EImage::Stage3Rtnx, EImage::Stage3ColorSharpL}, StateAfterStage3(),
                "priWaitStage3Process");
    Remove(EImage::Stage2BSharpL, 1);
    Remove(EImage::Stage2BOut, 1);
    MoveOff(EImage::Stage3ColorSharpL, 0);
    MoveOff(EImage::Stage1Rtnx, 3);
}
