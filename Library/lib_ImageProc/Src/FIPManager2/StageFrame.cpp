/*
 * The steps that the stages share around their own work. StartStage asks whether to go on,
 * LockOutputs takes the mutexes, PostStage hands the job to the engine, StageEnded is polled until
 * the engine is done, and FinishStage releases everything and sets the next state. One engine
 * request exists at a time: m_pIPEngineReq is empty before a stage starts and owns the request
 * until FinishStage. Cancelling goes through the flag in the request's status, which the progress
 * callback can set.
 */
#include <algorithm>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"
#include "Library/lib_PixelProc2/Src/Parameters/GatherParams.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"
#include "Library/lib_Util/Src/FDebug.h"

// Maps the percent of a strip to that of the whole job: strip index 1 of 4 at 50 percent gives
// (100 + 50) / 4 = 37.
uint32_t IPManager2::ScaledPercent(uint32_t percent) const {
    if (!m_Job.m_Geometry.InParts()) return percent;
    return (m_pCurrentRequest->m_uiStripIndex * 100 + percent) / m_Job.m_Geometry.m_uiStripCount;
}

// The result true means cancelled. Without a callback the answer is false, so a cancel must then
// come through the status.
bool IPManager2::CallProgress(int percent) {
    ProgressCallback progress = m_pCurrentRequest->m_pProgress;
    if (!progress) return false;
    constexpr int kCancelled = -1;
    // This call tells the application that the cancel has taken place; its answer is not asked.
    if (percent == kCancelled) {
        progress(65535);
        return true;
    }
    if (m_Job.m_Settings.m_bQuickDisplay) {  // soon over: it has no percents, and cannot be stopped
        progress(61166);
        return false;
    }
    int base = m_pCurrentRequest->m_iProgressBase;
    // The percents are spread over what the base leaves free: base 20 and 50 percent give a share
    // of 40 and a value of 60.
    float share = std::clamp(static_cast<float>(100 - base) * (static_cast<float>(percent) / 100), 0.0f, 100.0f);
    float value = static_cast<float>(base) + share;
    int answer = progress(static_cast<int>(std::max(m_fLastProgress, value)));
    m_fLastProgress = value;
    // An answer other than 1 lets the work go on.
    if (answer != 1) return false;
    m_pCurrentRequest->m_Status.m_bCancel = true;
    FDebugPrintf("Cancel request from application\n");
    return true;
}

// True means that the stage may run. A cancel that is already set skips the progress call, and the
// request ends as cancelled.
bool IPManager2::StartStage(uint32_t percent) {
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_pIPEngineReq == NULL);
    FAsync& status = m_pCurrentRequest->m_Status;
    if (!status.m_bCancel && !CallProgress(static_cast<int>(ScaledPercent(percent)))) return true;
    CallProgress(-1);
    status.m_uiState = FAsync::Cancelled;
    return false;
}

// Takes all locks or none. If one is not to be had, those already taken are released and false is
// returned, so that the caller can try again later. Each output must have its object by now.
bool IPManager2::LockOutputs(std::initializer_list<EImage> outputs, bool permanentMemory, const char* waitingText) {
    m_bStagePrepared = true;
    for (EImage image : outputs) m_aLocks.emplace_back(m_Pictures[image].m_pObj->GetMutex(), 0);
    if (permanentMemory) m_aLocks.emplace_back(gPermanentMemoryMutex, 0);
    if (std::all_of(m_aLocks.begin(), m_aLocks.end(), [](const FMutexHolder& lock) { return bool(lock); })) return true;
    m_aLocks.clear();
    FDebugPrintf("%s", waitingText);
    return false;
}

void IPManager2::PostStage(std::unique_ptr<FIPERequest> request) {
    // Once is enough for all stages of a request.
    if (!m_bCaptureGathered) GatherCapture();
    // The request is filled in before it is moved, as the pointer is empty afterwards. The engine
    // gets a plain pointer and does not own it.
    m_Job.m_pCancel = &request->m_Status.m_bCancel;
    request->m_pJob = &m_Job;
    request->m_sGPULogPath = m_sGPULogPath;
    m_pIPEngineReq = std::move(request);
    m_pIPEngine->Request(m_pIPEngineReq.get());
    // Goes on to the state directly behind, in which the stage is awaited.
    ++m_uiState;
}

void IPManager2::GatherCapture() {
    const StageValues& values = m_Job.m_Values;
    const tagAdjustmentParameters& record = *m_Job.m_pParameters;
    m_Job.m_Capture = GatherParams(
        *m_pCambData, record, {values.m_dLuma, values.m_dChroma, values.m_dLuma2}, m_Job.m_Settings.m_usWBName,
        static_cast<int>(GetCamfileVersion(record.ullProcessVersion)), m_Job.m_Settings.m_bBnW, *m_Job.m_pProfile);
    // Must follow the capture parameters, whose gain the frame weights depend on.
    if (m_Job.m_Settings.m_bComposed) m_Job.m_Frames = GetFrames();
    m_bCaptureGathered = true;
}

// The weight tables are kept between calls and made anew when the gain differs or they are still
// empty. The result merely points at them and at the series in the request, so both must stay
// while the job uses them.
FrameStatistics IPManager2::GetFrames() {
    auto& [gain, high, low] = m_FrameWeights;
    if (gain != m_Job.m_Capture.m_NoiseParams.m_fPGAGain || low.empty()) {
        high.resize(kFrameWeights);
        low.resize(kFrameWeights);
        gain = m_Job.m_Capture.m_NoiseParams.m_fPGAGain;
        MakeFrameWeights(MXDCMPData().m_dSatLevel, gain, high.data(), low.data());
    }
    const ComposedCapture& series = *m_pCurrentRequest->m_pComposition;
    return {series.m_afExposureRatio.data(), series.m_adExposureRatio.data(), high.data(), low.data(), gain};
}

// False means either still running or ended without success; the request's status tells which.
bool IPManager2::StageEnded(uint32_t endPercent) {
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_pIPEngineReq != NULL);
    FAsync& status = m_pCurrentRequest->m_Status;
    FAsync& stage = m_pIPEngineReq->m_Status;
    // A cancel is passed on to the stage, but the request is not ended until the stage has
    // stopped.
    if (status.m_bCancel || CallProgress(static_cast<int>(ScaledPercent(endPercent)))) stage.m_bCancel = true;
    if (stage.IsBusy()) return false;
    if (status.m_bCancel) {
        CallProgress(-1);
        status.m_uiState = FAsync::Cancelled;
        return false;
    }
    if (stage.IsComplete()) return true;
    // A failed stage hands its status, error included, to the request.
    status = stage;
    return false;
}

void IPManager2::MoveInputsOff(uint32_t nextState) {
    // Emptied even if the inputs stay, so that the next stage starts its own list.
    const std::vector<EImage> inputs = std::exchange(m_aInputs, {});
    if (nextState == STATE_PACKAGE) return;  // the next strip, or touch of a tone slider, starts from those of stage 4
    const std::vector<EImage> needed = GetNeeded(nextState);
    for (EImage input : inputs) {
        if (std::find(needed.begin(), needed.end(), input) == needed.end()) m_Pictures.MoveOff(InputOf(input));
    }
}

// The engine request, views and locks are given up before pictures are moved off. The state
// changes last, after the stage counts as unprepared again.
void IPManager2::FinishStage(uint32_t nextState, const char* name) {
    m_pIPEngineReq.reset();
    m_aViews.clear();
    m_aLocks.clear();
    m_Pictures.FinishStage();
    MoveInputsOff(nextState);
    m_bStagePrepared = false;
    m_uiState = nextState;
    FDebugPrintf("############ %s Elapsed Time = %g\n", name, m_RequestTimer.Elapsed());
}
