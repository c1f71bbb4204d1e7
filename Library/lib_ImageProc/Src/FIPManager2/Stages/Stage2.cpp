/*
 * Describes and runs the stage that turns the stage 1 picture into a reduced-size floating-point
 * RGB picture. Stage2Rule states what the stage reads, makes and depends on. The process step
 * places those images, takes the lock on the output and posts an engine request; the wait step
 * then hands over to stage 2B.
 */
#include <cmath>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/Rationals.h"

// Highlights and colour correction.
StageRule Stage2Rule(const DevelopJob& job) {
    using enum EImage;
    std::vector<EImage> reads = {Stage1Out};
    if (job.m_pProfile->mapLeavesAfterStage2) reads.push_back(PreprocessGhostMap);
    const StageValues& values = job.m_Values;
    FString settings;
    if (!RemovesGhosts(job)) settings += WhiteBalanceText(job);  // else stage 1 has told it
    settings +=
        FString(",eColorMode%d,CA(bOn%d, bAuto%d, fCA%g, fR%g, fB%g),fHighB%g", job.m_Settings.m_eColorMode,
                values.m_bCA, values.m_bCAAuto, values.m_dCAAmount, values.m_dCARed, values.m_dCABlue, values.m_dHighB);
    return {
        .state = STATE_STAGE2,
        .reads = reads,
        .makes = {{Stage2Out, "-Stage2-", kSurface2, FPixmap::Flt32RGB, job.m_Geometry.m_szReduced}},
        .settings = settings,
    };
}

FString WhiteBalanceText(const DevelopJob& job) {
    constexpr uint16_t kColorTemperature = 11;
    const FString chosen(",eWB%d", job.m_Settings.m_eWB);
    // Setting 11 alone adds the temperature, rounded to a whole number: 5200.4 gives
    // ",eWBTemp5200,eWB11", while setting 1 gives just ",eWB1". A temperature that is stored but
    // not in use therefore leaves the text unchanged.
    if (job.m_Settings.m_eWB != kColorTemperature) return chosen;
    return FString(",eWBTemp%ld", std::lround(SRAT2FLOAT(job.m_pParameters->srColorTemperature))) + chosen;
}

void IPManager2::priStage2ProcessZt6() {
    if (!StartStage(50)) return;
    // A prepared stage skips the placing, and the output is carved only once the inputs are in
    // place.
    if (!m_bStagePrepared && !(PlaceInputs(Stage2Rule(m_Job).reads) && m_Pictures.Carve(EImage::Stage2Out))) {
        throw StageFailure{ERROR_MEMORY,
                           "IPManager2::priStage2ProcessZt6:Cache allocation failed on Stage2OutImage image."};
    }
    if (!LockOutputs({EImage::Stage2Out}, true, "priStage2Process: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage2>();
    request->m_pStage1Processed = FirstPartOf<FPixelClassFlt32RGB>(EImage::Stage1Out, m_Job.m_Geometry.m_szReduced);
    // For a whole picture the map is narrowed to the reduced size; otherwise it is passed with the
    // size it has.
    request->m_pGhostMap = m_Job.m_Settings.IsWhole()
                               ? FirstPartOf<FPixelClass8Mono>(EImage::PreprocessGhostMap, m_Job.m_Geometry.m_szReduced)
                               : m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pStage2OutImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::Stage2Out);
    // The scratch memory comes from surface 0 because the output lies on surface 2.
    request->m_Scratch = m_Pictures.Lend(kSurface0, "Stage2Temp", m_Job.m_pProfile->stage2TempBytes);
    PostStage(std::move(request));
}

void IPManager2::priWaitStage2Process() {
    if (StageEnded(55)) FinishStage(STATE_STAGE2B, "priWaitStage2Process");
}
