#include <algorithm>
#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"

// Makes the preprocessed picture smaller where high ISO asks for it, and measures it before it is developed.

// The whole one, in the pixels that high ISO leaves.
static FRect PictureOf(const WorkGeometry& geometry) {
    const int reduction = std::max(static_cast<int>(geometry.m_uiISOReduction), 1);
    return {0, 0, geometry.m_rcActive.GetCols() / reduction, geometry.m_rcActive.GetRows() / reduction};
}

// A picked point is measured in the finished picture. But the values of a composition belong to its tones, which are
// those of all of it, whatever is shown.
bool IPManager2::MeasuresFirst() const {
    const RequestSettings& settings = m_Job.m_Settings;
    return m_pCurrentRequest->m_uiType == FIPManagerRequest::AutoAdjust &&
           (settings.m_bComposed || !settings.m_bPickedPoint);
}

void IPManager2::priStageAutoProcessZt7() {
    if (!StartStage(30)) return;
    const bool binsComposition = m_Job.m_Settings.m_bComposed && HasToBin();
    if (binsComposition) SetWholeFrames();
    for (size_t i = 0; i < std::size(kPreprocessed); ++i) {
        const EImage image = kPreprocessed[i];
        if (!(binsComposition ? m_Pictures.RestoreAs(image, kComposed[i]) : m_Pictures.Restore(image))) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStageAutoProcessZt7:Cache allocation failed."};
        }
        if (binsComposition) m_Pictures.Rework(image);
    }
    auto request = std::make_unique<FIPERequestZt7StageAutoParam>();
    request->m_pPreprocessImage = m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    request->m_pPreprocessedBlue = m_Pictures.MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    request->m_pSatMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessSatMap);
    request->m_pGhostMap = m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    request->m_pRtnxMap = m_Pictures.MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx);
    request->m_bMeasure = MeasuresFirst();
    if (m_Job.m_Settings.m_bPickedPoint)
        request->m_Point = NormalizeOffsetsAtPiker(m_pCurrentRequest->m_fPickedX, m_pCurrentRequest->m_fPickedY,
                                                   PictureOf(m_Job.m_Geometry), 0);
    request->m_uiBinning = HasToBin() ? m_Job.m_Geometry.m_uiISOReduction : 0;
    request->m_Scratch = m_Pictures.Lend(kSurface0, "StageAutoModeTemp", 200ull << 20);
    PostStage(std::move(request));
    if (HasToBin()) return;
    // A measurement only reads the pictures, so others can read them meanwhile. What was found is kept already.
    if (!m_Pictures[EImage::PreprocessOut].m_bFound) KeepPreprocessed();
    CreateQuickDisplayImage();
}

void IPManager2::TakeMeasured(const AutoAdjustValues& values) {
    FIPManagerRequest& request = *m_pCurrentRequest;
    SetMeasuredValues(request.m_Result, values, m_Job.m_Settings.m_bBnW);
    const FRect picture = PictureOf(m_Job.m_Geometry);
    request.m_Result.usWidth = static_cast<uint16_t>(picture.GetCols());
    request.m_Result.usHeight = static_cast<uint16_t>(picture.GetRows());
    request.m_bMeasured = true;

    // Only whoever asks for it gets a picture with these values.
    tagAdjustmentParameters& set = *request.m_pParameterSet;
    if (!set.bAutoFirstStrip || m_Job.m_Settings.m_bPickedPoint) return;
    SetMeasuredValues(set, values, m_Job.m_Settings.m_bBnW);
    if (!request.m_pOutput) return;  // no stage follows
    m_Job.m_Values.Take(set, m_Job.m_Settings.m_bBnW);
    DescribePictures(request, m_Job, m_Pictures.GetAll());
}

void IPManager2::priWaitStageAutoProcessZt7() {
    if (!StageEnded(30)) return;
    const auto& stage = static_cast<const FIPERequestZt7StageAutoParam&>(*m_pIPEngineReq);
    if (stage.m_bMeasure) {
        if (m_Job.m_Settings.m_bComposed) {
            m_Job.m_adComposedRange = stage.m_adComposedRange;
            m_pCurrentRequest->m_pComposition->m_aRanges[m_Job.m_Settings.m_bBnW] = stage.m_adComposedRange;
        }
        TakeMeasured(stage.m_Result);
    }
    FinishStage(m_bGPUProcessing ? STATE_GPU_COMBINE : STATE_STAGE1, "priWaitStageAutoProcess");
    if (HasToBin()) {
        for (EImage image : kPreprocessed) m_Pictures.TakeNewSize(image);
        KeepPreprocessed();
    }
    if (MeasuresFirst() && !m_pCurrentRequest->m_pOutput) m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}
