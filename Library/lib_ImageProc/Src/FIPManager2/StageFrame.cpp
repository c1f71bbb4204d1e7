#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

uint32_t IPManager2::ScaledPercent(uint32_t percent) const {
    if (!m_Geometry.InParts()) return percent;
    return (m_pCurrentRequest->m_uiStripIndex * 100 + percent) / m_pCurrentRequest->m_uiStripCount;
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
    for (EImage image : outputs) m_aLocks.emplace_back(m_Images[image].m_pObj->GetMutex(), 0);
    if (permanentMemory) m_aLocks.emplace_back(gPermanentMemoryMutex, 0);
    if (std::all_of(m_aLocks.begin(), m_aLocks.end(), [](const FMutexHolder& lock) { return bool(lock); })) return true;
    m_aLocks.clear();
    FDebugPrintf("%s", waitingText);
    return false;
}

void IPManager2::LendScratch(FIPERequest& request, uint32_t surface, const char* label, uint64_t bytes) {
    if (!Surface(surface).HaveSpace(bytes)) return;
    request.m_pScratch = Surface(surface).GetBlock();
    request.m_ullScratchSize = bytes;
    Surface(surface).AddBlock(bytes, stSurfaceObject(label, 0, 0));
    m_aUnfinished.push_back({surface, label});
}

void IPManager2::LendAllOf(FIPERequest& request, uint32_t surface, const char* label) {
    uint32_t free = Surface(surface).GetBlockSize();
    if (free > stSurfacePointer::kSlack + 1) LendScratch(request, surface, label, free - stSurfacePointer::kSlack - 1);
}

void IPManager2::PostStage(std::unique_ptr<FIPERequest> request, uint32_t startPercent, uint32_t endPercent) {
    int base = m_pCurrentRequest->m_iProgressBase;
    uint32_t start = ScaledPercent(startPercent);
    request->m_pCambData = m_pCambData.get();
    request->m_pParameters = m_pCurrentRequest->m_pParameterSet;
    request->m_uiCameraType = m_Settings.m_uiCameraType;
    request->m_pProgress = m_pCurrentRequest->m_pProgress;
    request->m_fProgressStart =
        static_cast<float>(base + std::clamp<int>(static_cast<int>(start) * (100 - base) / 100, 0, 100));
    request->m_fProgressSpan = static_cast<float>(ScaledPercent(endPercent) - start);
    request->m_pGPULogPath = m_sGPULogPath.data();
    request->m_bMXD = m_bComposed;
    request->m_bCroppedReadout = m_Settings.m_bCroppedReadout;
    request->m_bReducedImageProc = m_Settings.m_bReducedImageProc;
    request->m_bLoupeReq = m_Settings.m_bLoupeReq;
    request->m_bZoom = m_Settings.m_bZoom;
    request->m_bBnW = m_Settings.m_bBnW;
    request->m_uiReduction = m_Geometry.m_uiISOReduction;
    request->m_usImageSize = m_Settings.m_usImageSize;
    request->m_usWBName = m_Settings.m_usWBName;
    request->m_usColorModeName = m_Settings.m_usColorModeName;
    m_pIPEngineReq = std::move(request);
    m_pIPEngine->Request(m_pIPEngineReq.get());
    ++m_uiState;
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

void IPManager2::FinishStage(std::initializer_list<EImage> outputs, uint32_t nextState, const char* name) {
    m_pIPEngineReq.reset();
    m_aLocks.clear();
    for (EImage image : outputs) CacheImageRecord::Of(m_Images[image].m_pObj)->m_bValid = true;
    // Work memory goes back; images stay.
    for (auto block = m_aUnfinished.rbegin(); block != m_aUnfinished.rend(); ++block) {
        stSurfaceObject object = Surface(block->m_uiSurface).FindObject(stSurfaceObject(block->m_usLabel, 0, 0));
        if (object.m_pData && !object.m_pImage) Surface(block->m_uiSurface).RemoveRefnBlock(block->m_usLabel);
    }
    m_aUnfinished.clear();
    m_bStagePrepared = false;
    m_uiState = nextState;
    FDebugPrintf("############ %s Elapsed Time = %g\n", name, m_RequestTimer.Elapsed());
}
