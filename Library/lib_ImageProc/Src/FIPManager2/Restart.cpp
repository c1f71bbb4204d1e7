#include <algorithm>
#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

// What the stages hand to each other. Of the inputs that a preview or a window has of its own, the preprocessing makes
// what they are cut out of.
std::vector<IPManager2::Stage> IPManager2::GetStages() const {
    using enum EImage;
    std::vector<Stage> stages = {
        {STATE_PREPROCESS,
         {},
         {PreprocessOut, PreprocessBlue, PreprocessSatMap, PreprocessGhostMap, PreprocessRtnx, QuickDisIn, Stage1Input,
          Stage1Rtnx, Stage2BBlue, Stage2BSatMap}},
        {STATE_STAGE1, {Stage1Input, Stage1Rtnx, PreprocessGhostMap}, {Stage1Out}},
        {STATE_STAGE2, {Stage1Out}, {Stage2Out}},
        {STATE_STAGE2B, {Stage1Input, Stage1Out, Stage2Out, Stage2BBlue, Stage2BSatMap}, {Stage2BOut, Stage2BSharpL}},
        {STATE_STAGE3, {Stage2BOut, Stage2BSharpL, Stage1Rtnx}, {Stage3Out, Stage3Rtnx}},
        {STATE_STAGE4, {Stage3Out, Stage3Rtnx}, {Stage4Out}},
    };
    if (m_pCurrentRequest->m_pProfile->mapLeavesAfterStage2) stages[2].reads.push_back(PreprocessGhostMap);
    return stages;
}

// What the stages from this state on read and do not make themselves.
std::vector<EImage> IPManager2::GetNeeded(uint32_t state) const {
    std::vector<EImage> needed, made;
    for (const Stage& stage : GetStages()) {
        if (stage.state < state) continue;
        for (EImage image : stage.reads) {
            if (std::find(made.begin(), made.end(), image) == made.end()) needed.push_back(image);
        }
        made.insert(made.end(), stage.makes.begin(), stage.makes.end());
    }
    return needed;
}

bool IPManager2::AreFound(std::span<const EImage> images) const {
    return std::all_of(images.begin(), images.end(), [&](EImage image) {
        return m_Pictures[InputOf(image)].m_bFound || m_Pictures[PreprocessedOf(image)].m_bFound;
    });
}

uint32_t IPManager2::PreprocessAgain() const {
    if (m_pCurrentRequest->m_pRawImage) return STATE_PREPROCESS;
    FDebugPrintf("IPManager2::priSetup(): No image found in Request\n");
    throw StageFailure{ERROR_NO_IMAGE, ""};
}

// The latest state that a changed setting allows and whose inputs, and those of the stages behind it, are there.
uint32_t IPManager2::LatestStart() const {
    constexpr uint32_t kLatest[] = {0,  // by ERestartClass
                                    STATE_PREPROCESS,
                                    STATE_STAGE3,
                                    STATE_STAGE1,
                                    STATE_STAGE2,
                                    STATE_STAGE2B,
                                    STATE_STAGE3,
                                    STATE_TONE_LUT,
                                    STATE_TONE_LUT};
    const uint32_t latest = kLatest[std::min<uint32_t>(m_pCurrentRequest->m_uiFirstStageClass, RESTART_NOTHING)];
    for (uint32_t state : {STATE_TONE_LUT, STATE_STAGE3, STATE_STAGE2B, STATE_STAGE2, STATE_STAGE1}) {
        if (state > latest || !AreFound(GetNeeded(state))) continue;
        return m_bGPUProcessing && state < STATE_TONE_LUT ? STATE_GPU_COMBINE : state;
    }
    return PreprocessAgain();
}

uint32_t IPManager2::ChooseRestart() {
    FIPManagerRequest& request = *m_pCurrentRequest;
    auto found = [&](EImage image) { return m_Pictures[image].m_bFound; };
    const bool preliminary = request.m_uiKind == MODE_PRELIMINARY_FILES;
    if (preliminary && request.m_uiType != FIPManagerRequest::Compose) NotServed("Writing preliminary files");
    // What behind stage 3 is no develop.
    auto finishWith = [&](uint32_t state) {
        const uint32_t start = LatestStart();
        return start == STATE_TONE_LUT ? state : start;
    };
    switch (request.m_uiType) {
        case FIPManagerRequest::Compose:
            if (AreFound(kPreprocessed) && !preliminary) {
                request.m_bAllCached = true;
                request.m_Status.m_uiState = FAsync::Complete;
                return STATE_IDLE;
            }
            if (!found(EImage::Composed) && !found(EImage::ComposedBlue) && !found(EImage::ScaleMap) &&
                !found(EImage::SelectId)) {
                PreprocessAgain();  // there must be a picture
            }
            return found(EImage::ComposeSetup) && found(EImage::ComposeSetupBlue) && !preliminary ? STATE_COMPOSE
                                                                                                  : STATE_COMPOSE_SETUP;
        case FIPManagerRequest::AutoAdjust:
            // A measurement without output reads the finished picture; everything else measures before it develops.
            if (!m_Settings.m_bPickedPoint && !request.m_pOutput && request.m_uiFirstStageClass >= RESTART_TONE &&
                LatestStart() == STATE_TONE_LUT) {
                return STATE_AUTO_ADJUST;
            }
            return AreFound(kPreprocessed) ? uint32_t{STATE_AUTO_PARAMETERS} : PreprocessAgain();
        case FIPManagerRequest::GrayBalance:
            return finishWith(STATE_GRAY_BALANCE);
        case FIPManagerRequest::Defringe:
            return finishWith(STATE_DEFRINGE);
        case FIPManagerRequest::Develop: {
            const uint32_t state = LatestStart();
            // A composition that lost its result is composed again.
            const bool again = state == STATE_PREPROCESS && request.m_uiFirstStageClass == RESTART_NOTHING &&
                               m_bComposed && m_Settings.m_uiCameraType == 22;
            return again ? uint32_t{STATE_COMPOSE} : state;
        }
        default:
            FDebugPrintf("IPManager2::priSetup(): Undefined Process Request\n");
            throw StageFailure{ERROR_REQUEST_TYPE, ""};
    }
}

// Only for what is served: anything else leaves the pictures as they are.
void IPManager2::TidyUp(uint32_t state) {
    const bool measures = state == STATE_AUTO_PARAMETERS;
    if (measures) state = STATE_STAGE1;
    if (state < STATE_PREPROCESS || state > STATE_STAGE4) return;
    m_Pictures.CleanSurfaces();
    std::vector<EImage> needed = GetNeeded(state);
    if (measures) needed.insert(needed.end(), std::begin(kPreprocessed), std::end(kPreprocessed));
    // A class of settings may change a picture but not its label: what is made again is not found any more.
    for (const Stage& stage : GetStages()) {
        if (stage.state < state) continue;
        for (EImage image : stage.makes) m_Pictures.Forget(image);
    }

    // The stages need the room that other pictures take.
    for (uint32_t i = 0; i < static_cast<uint32_t>(EImage::Count); ++i) {
        const EImage image = static_cast<EImage>(i);
        const bool wanted = std::any_of(needed.begin(), needed.end(), [&](EImage input) {
            return image == InputOf(input) || (image == PreprocessedOf(input) && !m_Pictures[input].m_bFound);
        });
        if (!wanted) m_Pictures.MoveOff(image);
    }
}
