#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Luma noise reduction at the full resolution of the blue plane. The stage holds more than any other: its two colour
// inputs move into the memory of its output, which is written over them.

void IPManager2::priStage2BProcessZt6() {
    if (!StartStage(55)) return;
    constexpr char kNoMemory[] = "IPManager2::priStage2BProcessZt6:Cache allocation failed on stg2BOut image.";
    if (!m_bStagePrepared && !PlaceStage2BImages()) return Fail(ERROR_MEMORY, kNoMemory);
    if (!LockOutputs({EImage::Stage2BOut}, true, "priStage2BProcessZt6: waiting for someone else to process.\n"))
        return;

    auto request = std::make_unique<FIPERequestZt7Stage2B>();
    bool whole = m_Settings.IsWhole();
    request->m_pStage2Image = MapOf<FPixelClassFlt32RGB>(EImage::Stage2Out);
    request->m_pStage2ImageL = MapOf<FPixelClass16SMono>(EImage::Stage2BSharpL);
    request->m_pPreprocessedBlue = MapOf<FPixelClassFlt32Mono>(whole ? EImage::PreprocessBlue : EImage::Stage2BBlue);
    request->m_pSatMap = MapOf<FPixelClass8Mono>(whole ? EImage::PreprocessSatMap : EImage::Stage2BSatMap);
    request->m_pPreprocessed = m_pPreProcPixmap.get();
    request->m_pStage1Img = m_pStage1Pixmap.get();
    request->m_pStage2BOutImage = MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    request->m_dSharpness = m_Values.m_dSharpness;
    LendScratch(*request, 0, "Stage2BTemp", 300ull << 20);
    PostStage(std::move(request), 55, 75);
}

bool IPManager2::PlaceStage2BImages() {
    const FSize work = m_Geometry.m_szWork;
    int g = m_Settings.IsLow() ? 1 : 2;
    if (!Restore(Stage1Input(), 1, FPixmap::Flt32RGB, m_Settings.IsWhole() ? work : m_Geometry.m_szReduced) ||
        !Restore(EImage::Stage1Out, 1, FPixmap::Flt32RGB, m_Geometry.m_szReduced) ||
        !Restore(EImage::Stage2Out, 2, FPixmap::Flt32RGB, m_Geometry.m_szReduced) ||
        !Restore(EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, FSize(g * work.GetCols(), g * work.GetRows())) ||
        !Restore(EImage::PreprocessSatMap, 4, FPixmap::Mono8, work) || !MakeStage2BInputs()) {
        return false;
    }

    // Both inputs to surface 0, so that surface 1 is free for the output; then into the output itself.
    const FPixmap& preprocessed = *MapOf<FPixelClassFlt32RGB>(Stage1Input());
    const FPixmap& stage1 = *MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out);
    const uint64_t first = preprocessed.GetBytes(), second = stage1.GetBytes();
    const FSize firstSize(preprocessed.GetCols(), preprocessed.GetRows()),
        secondSize(stage1.GetCols(), stage1.GetRows());
    if (!Surface(0).HaveSpace(first + second)) return false;
    unsigned char* copies = Surface(0).GetBlock();
    std::memcpy(copies, preprocessed.GetBuffer(), first);
    std::memcpy(copies + first, stage1.GetBuffer(), second);
    MoveOff(EImage::Stage1Out, 1);
    MoveOff(Stage1Input(), 1);
    if (!Carve(EImage::Stage2BOut, 1, FPixmap::RGB48, m_Geometry.m_szSharpL)) return false;

    // Where the output is smaller than its inputs, what lies behind it makes up for it.
    const FPixmap& output = *MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    uint64_t missing = first + second > output.GetBytes() ? first + second - output.GetBytes() : 0;
    if (missing > 0) {
        if (!Surface(1).HaveSpace(missing)) return false;
        Surface(1).AddBlock(missing, stSurfaceObject("10MB_PAD", 0, 0));
        m_aUnfinished.push_back({1, "10MB_PAD"});
    }
    auto* place = static_cast<unsigned char*>(output.GetBuffer());
    std::memcpy(place, copies, first + second);
    m_pPreProcPixmap =
        std::make_unique<FPixmapTemplate<FPixelClassFlt32RGB>>(place, firstSize.GetCols(), firstSize.GetRows());
    m_pStage1Pixmap = std::make_unique<FPixmapTemplate<FPixelClassFlt32RGB>>(place + first, secondSize.GetCols(),
                                                                             secondSize.GetRows());
    return Carve(EImage::Stage2BSharpL, 1, FPixmap::SMono16, m_Geometry.m_szSharpL) != nullptr;
}

void IPManager2::priWaitStage2BProcess() {
    if (!StageEnded(75)) return;
    const auto& done = static_cast<const FIPERequestZt7Stage2B&>(*m_pIPEngineReq);
    CacheImageRecord& record = *CacheImageRecord::Of(m_Images[EImage::Stage2BOut].m_pObj);
    record.m_dSharpness = done.m_dSharpness;
    record.m_dSignalMaximum = done.m_dSignalMaximum;
    record.m_AutoAdjust = done.m_AutoAdjust;
    FinishStage({EImage::Stage2BOut, EImage::Stage2BSharpL}, STATE_STAGE3, "priWaitStage2BProcess");
    m_pPreProcPixmap.reset();
    m_pStage1Pixmap.reset();

    MoveOff(EImage::Stage2Out, 2);
    if (m_Settings.IsWhole()) {
        MoveOff(EImage::PreprocessBlue, 0);
        MoveOff(EImage::PreprocessSatMap, 4);
    } else {
        bool preview = m_Settings.m_bReducedImageProc;
        Remove(EImage::Stage2BBlue, preview ? 2 : 0);
        Remove(EImage::Stage2BSatMap, preview ? 2 : 4);
    }
    // Stage 3 reads both outputs where they lie; a later request may want the copies.
    if (!m_bMemBridgeDisabled) {
        Spill(EImage::Stage2BSharpL);
        Spill(EImage::Stage2BOut);
    }
}
