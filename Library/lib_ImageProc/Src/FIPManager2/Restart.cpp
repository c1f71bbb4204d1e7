#include <algorithm>
#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

// What the stages from this state on read and do not make themselves.
std::vector<EImage> IPManager2::GetNeeded(uint32_t state) const {
    std::vector<EImage> needed, made;
    for (const StageRule& stage : GetStages(m_Job)) {
        if (stage.state < state) continue;
        for (EImage image : stage.reads) {
            if (std::find(made.begin(), made.end(), image) == made.end()) needed.push_back(image);
        }
        for (const PictureRule& picture : stage.makes) made.push_back(picture.image);
    }
    return needed;
}

bool IPManager2::AreFound(std::span<const EImage> images) const {
    return std::all_of(images.begin(), images.end(), [&](EImage image) {
        return m_Pictures[InputOf(image)].m_bFound || m_Pictures[PreprocessedOf(image)].m_bFound;
    });
}

uint32_t IPManager2::PreprocessAgain() const {
    // Of a series only its composition is left. High ISO makes a smaller one of it; without any, the caller composes
    // again.
    if (m_Job.m_Settings.m_bComposed) return AreFound(kComposed) ? STATE_AUTO_PARAMETERS : STATE_COMPOSE;
    if (m_pCurrentRequest->m_pRawImage) return STATE_PREPROCESS;
    FDebugPrintf("IPManager2::priSetup(): No image found in Request\n");
    throw StageFailure{ERROR_NO_IMAGE, ""};
}

// The latest state that a changed setting allows.
uint32_t IPManager2::LatestAllowed() const {
    // Further parts belong to the picture that the first one began: how far back they go, labels alone decide.
    if (m_pCurrentRequest->m_uiKind == MODE_NEXT_STRIP) return STATE_TONE_LUT;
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
    return m_Job.m_Settings.m_bComposed ? std::max<uint32_t>(latest, STATE_STAGE1) : latest;
}

// The same, if its inputs, and those of the stages behind it, are there; otherwise an earlier one.
uint32_t IPManager2::LatestStart() const {
    const uint32_t latest = LatestAllowed();
    for (uint32_t state : {STATE_TONE_LUT, STATE_STAGE3, STATE_STAGE2B, STATE_STAGE2, STATE_STAGE1}) {
        if (state > latest) continue;
        // The GPU runs stages 1 to 3 in one.
        const bool onGPU = m_bGPUProcessing && state < STATE_TONE_LUT;
        if (AreFound(GetNeeded(onGPU ? STATE_STAGE1 : state))) return onGPU ? STATE_GPU_COMBINE : state;
    }
    return PreprocessAgain();
}

uint32_t IPManager2::StartOfCompose() {
    FIPManagerRequest& request = *m_pCurrentRequest;
    if (request.m_pComposition->m_bComplete && AreFound(kComposed) && !m_Files.AreTarget()) {
        request.m_bAllComposed = true;
        request.m_Status.m_uiState = FAsync::Complete;
        return STATE_IDLE;
    }
    if (m_Files.AreSource()) return STATE_COMPOSE;
    if (!request.m_pRawImage || (request.m_usComposeNumber > 1 && !AreFound(kGrowing))) {
        FDebugPrintf("IPManager2::priSetup(): No image found in Request\n");
        throw StageFailure{ERROR_NO_IMAGE, ""};
    }
    return STATE_COMPOSE_SETUP;
}

uint32_t IPManager2::ChooseRestart() {
    FIPManagerRequest& request = *m_pCurrentRequest;
    // What behind stage 3 is no develop.
    auto finishWith = [&](uint32_t state) {
        const uint32_t start = LatestStart();
        return start == STATE_TONE_LUT ? state : start;
    };
    if (request.m_uiType == FIPManagerRequest::Compose) return StartOfCompose();
    if (request.m_uiKind == MODE_PRELIMINARY_FILES) return PreprocessAgain();
    switch (request.m_uiType) {
        case FIPManagerRequest::AutoAdjust:
            if (!MeasuresFirst()) return finishWith(STATE_AUTO_ADJUST);
            // Who wants no picture gets the values of the finished one, where there is one. A zoom shows a part only,
            // and those of a composition come with its tones.
            if (!request.m_pOutput && !m_Job.m_Settings.m_bZoom && !m_Job.m_Settings.m_bComposed &&
                LatestStart() == STATE_TONE_LUT)
                return STATE_AUTO_ADJUST;
            return LatestAllowed() > STATE_PREPROCESS && AreFound(kPreprocessed) ? uint32_t{STATE_AUTO_PARAMETERS}
                                                                                 : PreprocessAgain();
        case FIPManagerRequest::GrayBalance:
            GetPlaceOf(request.m_ptGrayBalance);  // or it is refused before anything is done
            return finishWith(STATE_GRAY_BALANCE);
        case FIPManagerRequest::Defringe:
            GetPlaceOf(request.m_ptDefringe);
            return finishWith(STATE_DEFRINGE);
        case FIPManagerRequest::Develop:
            return LatestStart();
        default:
            FDebugPrintf("IPManager2::priSetup(): Undefined Process Request\n");
            throw StageFailure{ERROR_REQUEST_TYPE, ""};
    }
}

// Only for what is served: anything else leaves the pictures as they are.
void IPManager2::TidyUp(uint32_t state) {
    const auto isForDisplays = [](EImage image) { return std::ranges::count(kQuickDisplayed, image) != 0; };
    if (m_pCurrentRequest->m_uiType == FIPManagerRequest::Compose && state != STATE_IDLE) {
        // A new series takes the place of all that the window showed.
        if (state == STATE_COMPOSE || m_pCurrentRequest->m_usComposeNumber == 1) {
            m_Pictures.ForgetWindow(m_Job.m_Settings.m_uiWindowId);
            *m_pCurrentRequest->m_pComposition = {};
        }
        // What was developed meanwhile shows an earlier frame.
        for (const StageRule& stage : GetStages(m_Job)) {
            for (const PictureRule& picture : stage.makes) {
                if (!isForDisplays(picture.image)) m_Pictures.ForgetAllVersions(picture.image);
            }
        }
        return m_Pictures.CleanSurfaces();
    }
    const bool measures = state == STATE_AUTO_PARAMETERS;
    if (measures || state == STATE_GPU_COMBINE) state = STATE_STAGE1;
    if (state < STATE_PREPROCESS || state > STATE_STAGE4) return;
    if (measures && MeasuresFirst() && !m_pCurrentRequest->m_pOutput) state = STATE_PACKAGE;  // no stage follows
    m_Pictures.CleanSurfaces();
    if (measures && !AreFound(kPreprocessed)) {
        for (EImage image : kPreprocessed) m_Pictures.Forget(image);  // they are made together
    }
    std::vector<EImage> needed = GetNeeded(state);
    if (measures) needed.insert(needed.end(), std::begin(kPreprocessed), std::end(kPreprocessed));
    if (measures) needed.insert(needed.end(), std::begin(kComposed), std::end(kComposed));
    // A class of settings may change a picture but not its label: what is made again is not found any more. Nor are the
    // pictures that the change concerns in other views.
    const uint32_t allowed = LatestAllowed();
    for (const StageRule& stage : GetStages(m_Job)) {
        for (const PictureRule& picture : stage.makes) {
            if (stage.state >= allowed) {
                m_Pictures.ForgetAllVersions(picture.image);
            } else if (stage.state >= state && !isForDisplays(picture.image)) {
                m_Pictures.Forget(picture.image);
            }
        }
    }

    // The stages need the room that other pictures take.
    for (uint32_t i = 0; i < static_cast<uint32_t>(EImage::Count); ++i) {
        const EImage image = static_cast<EImage>(i);
        if (isForDisplays(image)) continue;  // small, and wanted at any time
        const bool wanted = std::any_of(needed.begin(), needed.end(), [&](EImage input) {
            return image == InputOf(input) || (image == PreprocessedOf(input) && !m_Pictures[input].m_bFound);
        });
        if (!wanted) m_Pictures.MoveOff(image);
    }
}
