#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Raw samples become a colour picture, the blue plane at full resolution, and three maps.

void IPManager2::priStagePreprocessZt7() {
    if (!StartStage(2)) return;
    const FSize size = m_Geometry.m_szWork;
    bool low = m_Settings.IsLow();
    int s = low ? 1 : 2;
    if (!m_bStagePrepared &&
        !(Carve(EImage::PreprocessOut, 2, FPixmap::Flt32RGB, size) &&
          Carve(EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, FSize(s * size.GetCols(), s * size.GetRows())) &&
          Carve(EImage::PreprocessSatMap, 4, FPixmap::Mono8, size) &&
          Carve(EImage::PreprocessGhostMap, 4, FPixmap::Mono8, size) &&
          Carve(EImage::PreprocessRtnx, 3, FPixmap::SMono16, size))) {
        return Fail(ERROR_MEMORY, "IPManager2::priStagePreprocessZt7:Cache allocation failed.");
    }
    if (!LockOutputs({EImage::PreprocessOut, EImage::PreprocessBlue}, false,
                     "priStagePreprocessZt7: waiting for someone else to process on pre process output buffer.\n")) {
        return;
    }

    auto request = std::make_unique<FIPERequestZt7PreprocessStage>();
    unsigned char* raw = m_pCurrentRequest->m_pRawImage;
    if (low) {
        m_pRawLow = std::make_unique<FPixmapTemplate<FPixelClassFlt32RGB>>(raw, size.GetCols(), size.GetRows());
    } else {
        m_pRaw = std::make_unique<FPixmapTemplate<FPixelClass32RGBBBB>>(raw, size.GetCols(), size.GetRows());
    }
    request->m_pRaw = m_pRaw.get();
    request->m_pRawLow = m_pRawLow.get();
    request->m_pStagePreOutImage = MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    request->m_pStagePreOutBlue = MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    request->m_pSatMap = MapOf<FPixelClass8Mono>(EImage::PreprocessSatMap);
    request->m_pGhostMap = MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pRtnxMap = MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx);
    LendScratch(*request, 0, "PreprocTemp", 250ull << 20);
    PostStage(std::move(request), 2, 30);
}

void IPManager2::priWaitStagePreprocessZt7() {
    if (!StageEnded(30)) return;
    uint32_t next = m_bGPUProcessing ? STATE_GPU_COMBINE : STATE_STAGE1;
    if (m_pCurrentRequest->m_uiType == FIPManagerRequest::AutoAdjust) next = STATE_AUTO_PARAMETERS;
    FinishStage({EImage::PreprocessOut, EImage::PreprocessBlue, EImage::PreprocessSatMap, EImage::PreprocessGhostMap,
                 EImage::PreprocessRtnx},
                next, "priWaitStagePreprocessZt7");
    m_pRaw.reset();
    m_pRawLow.reset();

    // The maps are small and every later request wants them; the pictures only when the next request may come back.
    if (!m_bMemBridgeDisabled) {
        Spill(EImage::PreprocessBlue);
        Spill(EImage::PreprocessOut);
    }
    Spill(EImage::PreprocessSatMap);
    Spill(EImage::PreprocessGhostMap);
    Spill(EImage::PreprocessRtnx);

    // Surface 2 is needed for the stages that follow.
    FICacheObject* made = m_Images[EImage::PreprocessOut].m_pObj;
    if (!Carve(EImage::PreprocessOut, 1, FPixmap::Flt32RGB, m_Geometry.m_szWork)) {
        return Fail(ERROR_MEMORY, "IPManager2::priStagePreprocessZt7:Cache allocation failed.");
    }
    m_aUnfinished.clear();
    CacheImageRecord* record = CacheImageRecord::Of(m_Images[EImage::PreprocessOut].m_pObj);
    const FPixmap* from = CacheImageRecord::Of(made)->m_pPixmap;
    std::memcpy(record->m_pPixmap->GetBuffer(), from->GetBuffer(), from->GetBytes());
    record->m_bValid = true;
    ReleaseObject(made);
    Surface(2).RemoveRefnBlock(m_Images[EImage::PreprocessOut].m_usLabel);
}
