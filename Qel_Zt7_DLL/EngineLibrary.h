#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Qel_Zt7_DLL/SurfaceManagement.h"
#include "interface/EngineInterface.h"

// One loaded engine: what lies behind the exported entries. Each library has one object of it, and the caller enters it
// from one thread at a time. Its entries answer status codes; no exception leaves them.
class EngineLibrary {
public:
    static constexpr uint16_t kMaxWidth = 10848;  // of an output
    static constexpr uint16_t kMaxHeight = 7232;

    explicit EngineLibrary(const SensorProfile& profile);
    ~EngineLibrary();
    EngineLibrary(const EngineLibrary&) = delete;
    EngineLibrary& operator=(const EngineLibrary&) = delete;

    InitializeEntry initialize;
    QueryAllocationSizeEntry queryAllocationSize;
    RequestEstimateEntry requestEstimate;
    RequestProcessEntry requestProcess;
    QuerySelfAdjustmentEntry querySelfAdjustment;
    RequestComposeEntry requestCompose;
    RequestQuickDisplayEntry requestProcess_quickdisplay;
    CallBackProcessEntry callBackProcess;
    FreeDllMemoryEntry freeDllMemory;
    FinalizeEntry finalize;

    void SetDllCapabilityData(tagDllCapabilityData* data) const;
    SurfaceManagement& GetSurfaces() { return m_Surfaces; }

private:
    // Borrows the blocks that are missing and sets the cache up; 0, or the entry's failure.
    int Prepare(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId, const char* entry);

    const SensorProfile& m_Profile;
    SurfaceManagement m_Surfaces;
    bool m_bCacheSet = false;
};
