#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"
#include "Library/lib_PixelProc2/Src/Parameters/GatherParams.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"
#include "Library/lib_Util/Src/FDebug.h"

uint32_t IPManager2::ScaledPercent(uint32_t percent) const {
    if (!m_Geometry.InParts()) return percent;
    return (m_pCurrentRequest->m_uiStripIndex * 100 + percent) / m_Geometry.m_uiStripCount;
}

bool IPManager2::CallProgress(int percent) {
    ProgressCallback progress = m_pCurrentRequest->m_pProgress;
    if (!progress) return false;
    constexpr int kCancelled = -1;
    if (percent == kCancelled) {
        progress(65535);
        return true;
    }
    if (m_Settings.m_bQuickDisplay) {  // soon over: it has no percents, and cannot be stopped
        progress(61166);
        return false;
    }
    int base = m_pCurrentRequest->m_iProgressBase;
    float share = std::clamp(static_cast<float>(100 - base) * (static_cast<float>(percent) / 100), 0.0f, 100.0f);
    float value = static_cast<float>(base) + share;
    int answer = progress(static_cast<int>(std::max(m_fLastProgress, value)));
    m_fLastProgress = value;
    if (answer != 1) return false;
    m_pCurrentRequest->m_Status.m_bCancel = true;
    FDebugPrintf("Cancel request from application\n");
    return true;
}

bool IPManager2::StartStage(uint32_t percent) {
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_pIPEngineReq == NULL);
    FAsync& status = m_pCurrentRequest->m_Status;
    if (!status.m_bCancel && !CallProgress(static_cast<int>(ScaledPercent(percent)))) return true;
    CallProgress(-1);
    status.m_uiState = FAsync::Cancelled;
    return false;
}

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
    const FIPManagerRequest& current = *m_pCurrentRequest;
    if (!m_Params) {
        m_Params = GatherParams(*m_pCambData, *current.m_pParameterSet,
                                {m_Values.m_dLuma, m_Values.m_dChroma, m_Values.m_dLuma2}, m_Settings.m_usWBName,
                                static_cast<int>(GetCamfileVersion(current.m_pParameterSet->ullProcessVersion)),
                                m_Settings.m_bBnW, *current.m_pProfile);
    }
    request->m_Settings = m_Settings;
    request->m_Values = m_Values;
    request->m_Geometry = m_Geometry;
    request->m_Params = *m_Params;
    request->m_pProfile = current.m_pProfile;
    request->m_pCambData = m_pCambData.get();
    request->m_pParameters = current.m_pParameterSet;
    request->m_bComposed = m_bComposed;
    if (m_bComposed) {
        request->m_Frames = GetFrames();
        request->m_adComposedRange = current.m_pComposition->m_adRange;
    }
    request->m_sGPULogPath = m_sGPULogPath;
    m_pIPEngineReq = std::move(request);
    m_pIPEngine->Request(m_pIPEngineReq.get());
    ++m_uiState;
}

FrameStatistics IPManager2::GetFrames() {
    auto& [gain, high, low] = m_FrameWeights;
    if (gain != m_Params->m_NoiseParams.m_fPGAGain || low.empty()) {
        high.resize(kFrameWeights);
        low.resize(kFrameWeights);
        gain = m_Params->m_NoiseParams.m_fPGAGain;
        MakeFrameWeights(MXDCMPData().m_dSatLevel, gain, high.data(), low.data());
    }
    const ComposedCapture& series = *m_pCurrentRequest->m_pComposition;
    return {series.m_afExposureRatio.data(), series.m_adExposureRatio.data(), high.data(), low.data(), gain};
}

bool IPManager2::StageEnded(uint32_t endPercent) {
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_pIPEngineReq != NULL);
    FAsync& status = m_pCurrentRequest->m_Status;
    FAsync& stage = m_pIPEngineReq->m_Status;
    if (status.m_bCancel || CallProgress(static_cast<int>(ScaledPercent(endPercent)))) stage.m_bCancel = true;
    if (stage.IsBusy()) return false;
    if (status.m_bCancel) {
        CallProgress(-1);
        status.m_uiState = FAsync::Cancelled;
        return false;
    }
    if (stage.IsComplete()) return true;
    status = stage;
    return false;
}

void IPManager2::FinishStage(uint32_t nextState, const char* name) {
    m_pIPEngineReq.reset();
    m_aViews.clear();
    m_aLocks.clear();
    m_Pictures.FinishStage();
    m_bStagePrepared = false;
    m_uiState = nextState;
    FDebugPrintf("############ %s Elapsed Time = %g\n", name, m_RequestTimer.Elapsed());
}
