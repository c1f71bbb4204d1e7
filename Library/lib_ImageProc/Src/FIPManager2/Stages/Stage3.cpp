/*
 * Cuts the stage 2B picture and the retinex map to the output's geometry and applies sharpening
 * and grain on the way. Stage3Rule gives the two outputs separate settings texts, so that a change
 * of colour or sharpness does not touch the map's. The process step places inputs and outputs,
 * carries recorded values forward and posts the engine request. Afterwards StateAfterStage3 picks
 * the next state from the request's type, which is where measuring requests part from those that
 * render a picture.
 */
#include <algorithm>
#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

static FString PartText(const DevelopJob& job);

// Local contrast, sharpening, grain, and the cut to the output's geometry.
StageRule Stage3Rule(const DevelopJob& job) {
    using enum EImage;
    const StageValues& values = job.m_Values;
    const FRect& area = job.m_Geometry.m_rcCut;
    // The same cut text goes into the settings of both outputs, since both change with the part,
    // the crop and the cut.
    const FString cut = PartText(job) + RectText("Crop", job.m_Geometry.m_rcCrop) + RectText("Cut", area);
    FString settings = cut + FString(",fSharp%g,Grain(On%d, fSoft%g, fSize%g) ,fMix(R%g,G%g,B%g)", values.m_dSharpness,
                                     values.m_bGrain, values.m_dGrainSoftness, values.m_dGrainSize, values.m_cfMix.r,
                                     values.m_cfMix.g, values.m_cfMix.b);
    // Appended to the stage's settings but not to the cut text, so the flag does not reach the
    // map's settings.
    if (job.m_pProfile->cropFlagInLabels) settings += FString(",bDCCroppingDLL%d", job.m_Geometry.m_bDCCropping);
    // The retinex map is only cut: what happens to the colours does not change it.
    const FString ofMap = PreprocessRule(job).settings + InputsRule(job).settings + cut;
    return {
        .state = STATE_STAGE3,
        .reads = {Stage2BOut, Stage2BSharpL, Stage1Rtnx},
        .makes = {{Stage3Out, "-Stage3-", kSurface0, FPixmap::RGB48, SizeOf(area)},
                  {Stage3Rtnx, "-Stage3--RetinexMap-", kSurface0, FPixmap::SMono16, SizeOf(area), ofMap}},
        .settings = settings,
    };
}

// Which part of the picture it delivers, and how large.
static FString PartText(const DevelopJob& job) {
    const int turned = job.m_Settings.m_uiRotate;
    if (job.m_Settings.m_bZoom) {
        const tagAdjustmentParameters& record = *job.m_pParameters;
        return FString(",uiRotate%d,usZoomLeft%d,usZoomTop%d,usZoomRight%d,usZoomBottom%d", turned, record.usZoomLeft,
                       record.usZoomTop, record.usZoomRight, record.usZoomBottom);
    }
    if (job.m_Settings.m_bLoupeReq) {
        const FRect& image = job.m_Geometry.m_rcImage;
        return FString(",uiRotate%d,usLoupeLeft%d,usLoupeTop%d,usLoupeRight%d,usLoupeBottom%d", turned, image.GetLeft(),
                       image.GetTop(), image.GetRight(), image.GetBottom());
    }
    const FSize& size = job.m_Geometry.m_szOutput;
    return FString(",Rows%d,Cols%d,uiRotate%d", size.GetRows(), size.GetCols(), turned);
}

// Carves the picture first and the retinex map second, and throws when either finds no room, so
// code after this call can count on both. The new picture's record is then given its starting
// values.
void IPManager2::PlaceStage3Outputs() {
    if (!m_Pictures.Carve(EImage::Stage3Out)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt6:Cache allocation failed on stg3Out image."};
    }
    if (!m_Pictures.Carve(EImage::Stage3Rtnx)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed on rtnx image."};
    }
    FIPMCommon::AddLineBuffer(m_Pictures[EImage::Stage3Out].m_pObj, 5);
    CacheImageRecord& record = m_Pictures.RecordOf(EImage::Stage3Out);
    // A stage 3 picture starts without auto-adjust results; the caller copies the signal maximum
    // and the carried values over, but not these.
    record.m_AutoAdjust = {};
    record.m_rcValid = m_Job.m_Geometry.m_rcCut;
    // An enlarged picture is recorded with the size of the image itself, any other with the size
    // of the requested output.
    record.m_szImage =
        m_Job.m_Geometry.IsEnlarged() ? m_Pictures[EImage::Stage3Out].m_szImage : m_Job.m_Geometry.m_szOutput;
}

void IPManager2::priStage3ProcessZt7() {
    if (!StartStage(75)) return;
    if (!m_bStagePrepared) {
        if (!PlaceInputs(Stage3Rule(m_Job).reads)) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStage3ProcessZt7:Cache allocation failed."};
        }
        // The outputs have to exist before the values are copied, because the record that receives
        // them belongs to the carved picture. The stage 2B images are consumed last, after their
        // record has been read.
        PlaceStage3Outputs();
        const CacheImageRecord& from = m_Pictures.RecordOf(EImage::Stage2BOut);
        CacheImageRecord& record = m_Pictures.RecordOf(EImage::Stage3Out);
        std::copy(std::begin(from.m_adCarried), std::end(from.m_adCarried), record.m_adCarried);
        record.m_dSignalMaximum = from.m_dSignalMaximum;
        m_Pictures.Consume(EImage::Stage2BOut);
        m_Pictures.Consume(EImage::Stage2BSharpL);
    }
    if (!LockOutputs({EImage::Stage3Out}, false, "priStage3ProcessZt7: waiting for someone else to process.\n")) return;

    auto request = std::make_unique<FIPERequestZt7Stage3>();
    // Both stage 2B images are still looked up here although they were consumed above, so
    // consuming must leave them readable for this stage.
    request->m_pStage2BImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage2BOut);
    request->m_pStage2ImageL = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage2BSharpL);
    request->m_pRtnxImage = m_Pictures.MapOf<FPixelClass16SMono>(InputOf(EImage::Stage1Rtnx));
    request->m_pOutImage = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    request->m_pOutImageRtnx = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    // Both outputs lie on surface 0, so the scratch memory is taken from surface 2.
    request->m_Scratch = m_Pictures.LendAllOf(kSurface2, "Stage3Temp");
    PostStage(std::move(request));
}

// An auto-adjust request with a picked point goes straight to its own completion. Without one it
// takes the same road through the tables as an ordinary development. Gray balance and defringe
// requests branch off to their completions and skip the tables and stage 4.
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
    // The gains are stored with the picture they belong to, before the state moves on and a
    // completion step may read the record.
    m_Pictures.RecordOf(EImage::Stage3Out).m_cfGrayBalanceGains = m_Job.m_Values.m_cfColorAdjust;
    FinishStage(StateAfterStage3(), "priWaitStage3Process");
}
