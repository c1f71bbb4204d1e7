/*
 * Makes a 48-bit RGB picture and a 16-bit mono plane from the blue plane, the saturation map and
 * the colour pictures of the earlier stages. Because the RGB output is carved over two of its
 * inputs, PlaceStage2BImages saves pixmaps of both before carving, and the process step passes
 * these saved pixmaps to the engine. When the engine is done, the wait step stores its
 * measurements in the output's record and control goes to stage 3.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Luma noise reduction at the full resolution of the blue plane. The stage holds more than any other: its output is
// written over its two colour inputs, so these three share a surface.
StageRule Stage2BRule(const DevelopJob& job) {
    using enum EImage;
    const FSize size = job.m_Geometry.m_szSharpL;
    return {
        .state = STATE_STAGE2B,
        .reads = {Stage2BBlue, Stage2BSatMap, Stage2Out, Stage1Input, Stage1Out},
        .makes = {{Stage2BOut, "-Stage2B-", kSurface1, FPixmap::RGB48, size},
                  {Stage2BSharpL, "-Stage2B--SharpL-", kSurface1, FPixmap::SMono16, size}},
        .settings = FString(",fLuma%g,fResidual%g", job.m_Values.m_dLuma, job.m_Values.m_dResidual),
    };
}

void IPManager2::priStage2BProcessZt6() {
    if (!StartStage(55)) return;
    constexpr char kNoMemory[] = "IPManager2::priStage2BProcessZt6:Cache allocation failed on stg2BOut image.";
    if (!m_bStagePrepared && !PlaceStage2BImages()) throw StageFailure{ERROR_MEMORY, kNoMemory};
    if (!LockOutputs({EImage::Stage2BOut}, true, "priStage2BProcessZt6: waiting for someone else to process.\n"))
        return;

    auto request = std::make_unique<FIPERequestZt7Stage2B>();
    request->m_pStage2Image = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Stage2Out);
    const FSize size = m_Job.m_Geometry.m_szSharpL;
    request->m_pSatMap = FirstPartOf<FPixelClass8Mono>(InputOf(EImage::Stage2BSatMap), m_Job.m_Geometry.m_szReduced);
    request->m_pPreprocessedBlue = FirstPartOf<FPixelClassFlt32Mono>(InputOf(EImage::Stage2BBlue), size);
    // Both pixmaps were saved by PlaceStage2BImages before the output took the place of these
    // inputs, so they are not looked up again here.
    request->m_pPreprocessed = m_pPreProcPixmap;
    request->m_pStage1Img = m_pStage1Pixmap;
    request->m_pStage2BOutImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    request->m_pStage2ImageL = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage2BSharpL);
    // This is 300 * 1,048,576 = 314,572,800 bytes, the same for every picture size.
    request->m_Scratch = m_Pictures.Lend(kSurface0, "Stage2BTemp", 300ull << 20);
    // One byte for each pixel of the full size: 6000 by 4000 needs 24,000,000 bytes. Both factors
    // are widened first so that the product is formed in 64 bits.
    request->m_SecondScratch = m_Pictures.Lend(
        kSurface2, "SatMapUp", static_cast<uint64_t>(size.GetCols()) * static_cast<uint64_t>(size.GetRows()));
    PostStage(std::move(request));
}

// The order of steps matters: the inputs are placed, their pixmaps are saved, and only then is the
// output laid over them. Taking the pixmaps after CarveOver would mean looking up images whose
// place is already given away. The result is false as soon as one placement fails, and the caller
// turns that into a memory error.
bool IPManager2::PlaceStage2BImages() {
    if (!PlaceInputs(Stage2BRule(m_Job).reads)) return false;
    const EImage colours = InputOf(EImage::Stage1Input);
    m_Pictures.Consume(InputOf(EImage::Stage2BBlue));
    m_pPreProcPixmap = FirstPartOf<FPixelClassFlt32RGB>(colours, m_Job.m_Geometry.m_szReduced);
    m_pStage1Pixmap = FirstPartOf<FPixelClassFlt32RGB>(EImage::Stage1Out, m_Job.m_Geometry.m_szReduced);
    return m_Pictures.CarveOver(EImage::Stage2BOut, colours, EImage::Stage1Out) &&
           m_Pictures.Carve(EImage::Stage2BSharpL);
}

void IPManager2::priWaitStage2BProcess() {
    if (!StageEnded(75)) return;
    // The cast checks nothing at run time. It relies on this state following priStage2BProcessZt6,
    // which posts a request of exactly this type.
    const auto& done = static_cast<const FIPERequestZt7Stage2B&>(*m_pIPEngineReq);
    CacheImageRecord& record = m_Pictures.RecordOf(EImage::Stage2BOut);
    // Sharpness comes from the settings, the other two values from the engine's measurement. They
    // must be in the record before stage 3 starts, since it copies the signal maximum on to its
    // own output.
    record.m_dSharpness = m_Job.m_Values.m_dSharpness;
    record.m_dSignalMaximum = done.m_dSignalMaximum;
    record.m_AutoAdjust = done.m_AutoAdjust;
    FinishStage(STATE_STAGE3, "priWaitStage2BProcess");
}
