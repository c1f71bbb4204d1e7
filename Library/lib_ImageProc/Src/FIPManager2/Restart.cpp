#include <initializer_list>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Qel_Zt7_DLL/ParameterHandling.h"

void IPManager2::ProbeIntermediates() {
    const FSize work = m_Geometry.m_szWork;
    const FSize blue = m_Settings.IsLow() ? work : FSize(2 * work.GetCols(), 2 * work.GetRows());
    const FSize reduced = m_Geometry.m_szReduced;
    const FSize sharpL = m_Geometry.m_szSharpL;
    const SensorProfile& profile = *m_pCurrentRequest->m_pProfile;
    bool other = m_Settings.m_uiCameraType != profile.cameraTypes[0] || m_Settings.m_bCroppedReadout;
    const FSize anySize;
    constexpr int kSpillOnly = -1;
    struct Probe {
        EImage image;
        int surface;  // where it would lie
        FSize size;
    } const probes[] = {
        {EImage::ComposeSetup, 2, work},
        {EImage::ComposeSetupBlue, 1, blue},
        {EImage::Composed, 2, work},
        {EImage::ComposedBlue, 1, blue},
        {EImage::ScaleMap, 5, work},
        {EImage::ScaleMapBlue, 0, blue},
        {EImage::SelectId, 3, work},
        {EImage::PreprocessOut, 1, work},
        {EImage::PreprocessBlue, 0, blue},
        {EImage::PreprocessSatMap, 4, work},
        {EImage::PreprocessGhostMap, 4, work},
        {EImage::PreprocessRtnx, 3, work},
        {EImage::Stage1Input, 1, reduced},
        {EImage::Stage1Out, 1, reduced},
        {EImage::Stage1Rtnx, 3, reduced},
        {EImage::QuickDisIn, 3, other ? profile.quickDisplayInputOther : profile.quickDisplayInput},
        {EImage::Stage2Out, 2, reduced},
        {EImage::Stage2BSharpL, 1, sharpL},
        {EImage::Stage2BOut, 1, sharpL},
        {EImage::Stage3Out, 0, anySize},
        {EImage::Stage3Rtnx, 0, anySize},
        {EImage::Stage3ColorSharpL, 0, anySize},
        {EImage::Stage4Out, kSpillOnly, anySize},
        {EImage::QuickDisOut, kSpillOnly, anySize},
    };
    for (const Probe& probe : probes) {
        Intermediate& image = m_Images[probe.image];
        stSurfaceObject key(image.m_usLabel, static_cast<uint32_t>(probe.size.GetCols()),
                            static_cast<uint32_t>(probe.size.GetRows()));
        image.m_bFound = (probe.surface != kSpillOnly && FindObjectOnSurface(m_aWorkSurfaces[probe.surface], key)) ||
                         m_pCache->ExistsInMemBridge(image.m_usLabel);
    }
    // The same pictures under another name.
    m_Images[EImage::Stage2SatMap].m_bFound = m_Images[EImage::PreprocessSatMap].m_bFound;
    m_Images[EImage::Stage1GhostMap].m_bFound = m_Images[EImage::PreprocessGhostMap].m_bFound;
    m_Images[EImage::QuickDisGhostMap].m_bFound = m_Images[EImage::PreprocessGhostMap].m_bFound;
    m_bComposed = m_Images[EImage::ScaleMap].m_bFound || (m_pCurrentRequest->m_uiType == FIPManagerRequest::Compose &&
                                                          m_pCurrentRequest->m_pProfile->alwaysMarksComposed);
}

uint32_t IPManager2::ChooseRestart() {
    auto found = [&](std::initializer_list<EImage> images) {
        for (EImage image : images) {
            if (!m_Images[image].m_bFound) return false;
        }
        return true;
    };
    FIPManagerRequest& request = *m_pCurrentRequest;
    const bool raw = request.m_pRawImage != nullptr;
    const bool pre = found({EImage::PreprocessOut, EImage::PreprocessBlue, EImage::PreprocessSatMap,
                            EImage::PreprocessGhostMap, EImage::PreprocessRtnx});
    const bool maps = found({EImage::PreprocessSatMap, EImage::PreprocessGhostMap, EImage::PreprocessRtnx});
    const bool stage1 = found({EImage::Stage1Out, EImage::Stage1Rtnx});
    // Stage 2B compares with what stage 1 worked on.
    const bool stage2 =
        stage1 && found({EImage::PreprocessBlue, EImage::PreprocessSatMap, EImage::Stage2Out, Stage1Input()});
    const bool stage2B = found({EImage::Stage2BOut, EImage::Stage2BSharpL, EImage::Stage1Rtnx});
    const bool stage3 = found({EImage::Stage3Out, EImage::Stage3Rtnx});

    // The latest start whose inputs are there and that a changed setting allows.
    struct Start {
        bool possible;
        uint32_t state;
    };
    auto latest = [&](std::initializer_list<Start> starts) -> uint32_t {
        for (const Start& start : starts) {
            if (start.possible) return start.state;
        }
        if (raw) return STATE_PREPROCESS;
        FDebugPrintf("IPManager2::priSetup(): No image found in Request\n");
        Fail(ERROR_NO_IMAGE, "");
        return STATE_IDLE;
    };
    const Start fromStage1 = {pre, m_bGPUProcessing ? STATE_GPU_COMBINE : STATE_STAGE1};
    const Start fromStage2 = {stage1 && maps && !m_bGPUProcessing, STATE_STAGE2};
    const Start fromStage2B = {stage2 && !m_bGPUProcessing, STATE_STAGE2B};
    const Start fromStage3 = {stage2B && !m_bGPUProcessing, STATE_STAGE3};
    // `finish`: what to do with the picture behind stage 3.
    auto start = [&](uint32_t finish) -> uint32_t {
        switch (request.m_uiFirstStageClass) {
            case RESTART_WHITE_BALANCE:
                return latest({fromStage3, fromStage2B, {stage1 && !m_bGPUProcessing, STATE_STAGE2}, fromStage1});
            case RESTART_STAGE1:
                return latest({fromStage1});
            case RESTART_STAGE2:
                return latest({fromStage2, fromStage1});
            case RESTART_STAGE2B:
                return latest({fromStage2B, fromStage2, fromStage1});
            case RESTART_STAGE3:
                return latest({fromStage3, fromStage2B, fromStage2, fromStage1});
            case RESTART_TONE:
            case RESTART_NOTHING:
                return latest({{stage3, finish}, fromStage3, fromStage2B, fromStage2, fromStage1});
            default:
                return latest({});
        }
    };

    if (request.m_uiKind == MODE_PRELIMINARY_FILES && request.m_uiType != FIPManagerRequest::Compose) {
        NotServed("Writing preliminary files");
        return STATE_IDLE;
    }
    switch (request.m_uiType) {
        case FIPManagerRequest::Compose:
            if (pre && request.m_uiKind != MODE_PRELIMINARY_FILES) {
                request.m_bAllCached = true;
                request.m_Status.m_uiState = FAsync::Complete;
                return STATE_IDLE;
            }
            if (!raw && !found({EImage::Composed}) && !found({EImage::ComposedBlue}) && !found({EImage::ScaleMap}) &&
                !found({EImage::SelectId})) {
                return latest({});
            }
            return found({EImage::ComposeSetup, EImage::ComposeSetupBlue}) && request.m_uiKind != MODE_PRELIMINARY_FILES
                       ? STATE_COMPOSE
                       : STATE_COMPOSE_SETUP;

        case FIPManagerRequest::AutoAdjust:
            // A measurement without output reads the finished picture; everything else measures before it develops.
            if (!m_Settings.m_bPickedPoint && !request.m_pOutput && request.m_uiFirstStageClass >= RESTART_TONE) {
                return latest({{stage3, STATE_AUTO_ADJUST}, {pre, STATE_AUTO_PARAMETERS}});
            }
            return latest({{pre, STATE_AUTO_PARAMETERS}});
        case FIPManagerRequest::GrayBalance:
            return start(STATE_GRAY_BALANCE);
        case FIPManagerRequest::Defringe:
            return start(STATE_DEFRINGE);

        case FIPManagerRequest::Develop: {
            if (m_Settings.m_bLoupeReq && !m_bGPUProcessing) {
                return latest({fromStage3, fromStage2B, fromStage2, fromStage1});
            }
            bool unchanged = request.m_uiFirstStageClass == RESTART_NOTHING;
            if (unchanged && found({EImage::Stage4Out})) return STATE_PACKAGE;
            uint32_t state = start(STATE_TONE_LUT);
            // A composition that lost its result is composed again.
            bool again = unchanged && state == STATE_PREPROCESS && m_bComposed && m_Settings.m_uiCameraType == 22;
            return again ? STATE_COMPOSE : state;
        }
        default:
            FDebugPrintf("IPManager2::priSetup(): Undefined Process Request\n");
            Fail(ERROR_REQUEST_TYPE, "");
            return STATE_IDLE;
    }
}

// Some settings change a picture but not its label: what a stage makes again must not be found under its old one.
void IPManager2::DropWhatRunsAgain(uint32_t state) {
    struct Made {
        uint32_t state;  // by the stage of this state
        EImage image;
        int surface;
    };
    constexpr Made kMade[] = {
        {STATE_PREPROCESS, EImage::PreprocessOut, 1},
        {STATE_PREPROCESS, EImage::PreprocessBlue, 0},
        {STATE_PREPROCESS, EImage::PreprocessSatMap, 4},
        {STATE_PREPROCESS, EImage::PreprocessGhostMap, 4},
        {STATE_PREPROCESS, EImage::PreprocessRtnx, 3},
        {STATE_PREPROCESS, EImage::QuickDisIn, 3},
        {STATE_STAGE1, EImage::Stage1Input, 1},
        {STATE_STAGE1, EImage::Stage1Out, 1},
        {STATE_STAGE1, EImage::Stage1Rtnx, 3},
        {STATE_STAGE2, EImage::Stage2Out, 2},
        {STATE_STAGE2B, EImage::Stage2BOut, 1},
        {STATE_STAGE2B, EImage::Stage2BSharpL, 1},
        {STATE_STAGE3, EImage::Stage3Out, 0},
        {STATE_STAGE3, EImage::Stage3Rtnx, 0},
        {STATE_STAGE3, EImage::Stage3ColorSharpL, 0},
        {STATE_STAGE4, EImage::Stage4Out, 2},
    };
    if (state == STATE_AUTO_PARAMETERS || state == STATE_GPU_COMBINE) state = STATE_STAGE1;
    if (state == STATE_TONE_LUT) state = STATE_STAGE4;
    if (state > STATE_STAGE4) return;
    for (const Made& made : kMade) {
        if (made.state < state) continue;
        Intermediate& image = m_Images[made.image];
        image.m_bFound = false;
        m_aWorkSurfaces[made.surface].RemoveReference(image.m_usLabel);
    }
}
